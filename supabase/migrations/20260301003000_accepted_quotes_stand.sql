-- What a client has accepted stands, whoever still has an older state of it on the screen.

-- The price stays as the client accepted it, also once the lead and its job are won at it.
--
-- Refusal, by SQLSTATE: 55000 the quote is accepted.
create or replace function private.keep_accepted_price() returns trigger language plpgsql set search_path = '' as $$
begin
  raise 'This quote is accepted, so its price stays. Put another price in a new version.' using errcode = '55000';
end
$$;
drop trigger keep_accepted_price on lead_quote_versions;
create trigger keep_accepted_price before update of contract_value on lead_quote_versions
  for each row when (old.status = 'accepted' and new.contract_value is distinct from old.contract_value)
  execute function private.keep_accepted_price();

-- A lead whose contract quote was accepted just now is about to be won, and goes nowhere else.
--
-- Refusal, by SQLSTATE: 55006 the lead is being won.
create function private.keep_lead_being_won() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if exists (
    select from public.lead_quote_versions
    where lead_id = new.id and status = 'accepted' and 'lead' = any (acceptance_left)
      and coalesce(kind, '') !~* '^\s*preliminary\s*$'
  ) then
    raise 'the client has accepted the quote of "%", so it is being won', new.title using errcode = '55006';
  end if;
  return new;
end
$$;
create trigger keep_lead_being_won before update of stage on leads
  for each row when (old.stage <> 'won' and new.stage <> 'won' and new.stage <> old.stage)
  execute function private.keep_lead_being_won();

-- Nor does its quote go to another lead, when somebody began to merge the two just before: the job would be won without
-- the quote in its sales record.
--
-- Refusal, by SQLSTATE: 55006 the lead is being won.
create function private.keep_quote_of_lead_being_won() returns trigger
language plpgsql set search_path = '' as $$
begin
  raise 'the client has accepted this quote, so its lead is being won' using errcode = '55006';
end
$$;
create trigger keep_quote_of_lead_being_won before update of lead_id on lead_quote_versions
  for each row when (
    old.status = 'accepted' and 'lead' = any (old.acceptance_left)
    and coalesce(old.kind, '') !~* '^\s*preliminary\s*$' and new.lead_id <> old.lead_id
  )
  execute function private.keep_quote_of_lead_being_won();
