-- For a signed-in person the services write costs through a client of its own, `moneyDb` of their context, whose token has
-- the claim "money". So nothing that changes other rows books or deletes a cost by the way.
create function private.demand_money_client() returns trigger language plpgsql set search_path = '' as $$
begin
  if current_user = 'firm_service' and (auth.jwt() -> 'money') is distinct from 'true' then
    raise 'costs are written through the client for money' using errcode = '42501';
  end if;
  return null;
end
$$;
create trigger demand_money_client before insert or update or delete on cost_entries
  for each statement execute function private.demand_money_client();
