-- The rows layer asks this before it compares another row with a pattern: some are so slow that a read would take hours,
-- and an embedded database can't be stopped. A hosted project stops a statement after the same time.

create or replace function platform.has_time() returns boolean language plpgsql as $$
begin
  if clock_timestamp() > statement_timestamp() + interval '8 seconds' then
    raise exception 'canceling statement due to statement timeout' using errcode = 'query_canceled';
  end if;
  return true;
end
$$;

grant usage on schema platform to anon, authenticated, firm_service, service_role;
grant execute on function platform.has_time to anon, authenticated, firm_service, service_role;
