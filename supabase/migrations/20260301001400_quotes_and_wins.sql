-- A client accepts a quote while the office changes it, deletes its lead or wins its job: what is decided on
-- something that was read a moment ago is written only while that still stands.

-- Accepts a version, with its stamps, and says whether it did: the version must still be in one of the statuses
-- `p_from`, and as the caller read it, as far as `p_version` tells that. `p_known` are the accepted versions that the
-- caller has taken into account; null for a preliminary quote, which stands beside any other.
--
-- Refusal, by SQLSTATE: 55000 another contract quote of the lead has been accepted meanwhile.
create function accept_quote_version(p_version jsonb, p_from text[], p_known uuid[] default null)
returns boolean language plpgsql set search_path = '' as $$
declare
  stored public.lead_quote_versions;
  accepted public.lead_quote_versions;
begin
  -- Whoever accepts another version of the lead, merges the lead or deletes it, waits, or is seen here.
  perform id from public.leads where id = (p_version ->> 'lead_id')::uuid for no key update;
  if p_known is not null and exists (
    select from public.lead_quote_versions
    where lead_id = (p_version ->> 'lead_id')::uuid and id <> (p_version ->> 'id')::uuid and id <> all (p_known)
      and status = 'accepted' and coalesce(kind, '') !~* '^\s*preliminary\s*$'
  ) then
    raise 'another version is accepted' using errcode = '55000';
  end if;

  select * into stored from public.lead_quote_versions
  where id = (p_version ->> 'id')::uuid and lead_id = (p_version ->> 'lead_id')::uuid and status = any (p_from)
  for no key update;
  if not found then
    return false;
  end if;
  accepted := jsonb_populate_record(stored, p_version);
  -- The price comes back as the caller's machine holds it, which may have fewer digits.
  if (accepted.kind, accepted.revision, accepted.valid_until, accepted.contract_value::float8)
    is distinct from (stored.kind, stored.revision, stored.valid_until, stored.contract_value::float8)
  then
    return false;
  end if;

  update public.lead_quote_versions set
    status = 'accepted',
    accepted_at = accepted.accepted_at,
    accepted_by_name = accepted.accepted_by_name,
    accepted_by_user_id = accepted.accepted_by_user_id,
    accepted_method = accepted.accepted_method,
    accepted_signature_request_id = accepted.accepted_signature_request_id,
    acceptance_left = accepted.acceptance_left
  where id = stored.id;
  -- By the new time a merge knows that the lead is not as it was read.
  update public.leads set updated_at = clock_timestamp() where id = stored.lead_id;
  return true;
end
$$;

-- The price stays as the client accepted it, also once the lead and its job are won at it.
--
-- Refusal, by SQLSTATE: 55000 the quote is accepted.
create function private.keep_accepted_price() returns trigger language plpgsql set search_path = '' as $$
begin
  raise 'This quote is accepted, so its price stays. Put another price in a new version.' using errcode = '55000';
end
$$;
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

-- The acceptance of a quote may break off before its lead is won, and somebody wins the lead by hand. Whoever takes that
-- win back decides anew: nothing is left of the acceptance, and the lead moves like any other.
create function private.end_acceptance() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.lead_quote_versions set acceptance_left = null
  where lead_id = new.id and 'lead' = any (acceptance_left);
  return null;
end
$$;
create trigger end_acceptance after update of stage on leads
  for each row when (old.stage = 'won' and new.stage <> 'won') execute function private.end_acceptance();

-- An accepted quote stays with its lead while that is being won, and also when it was won after somebody had begun to
-- merge it into an open one.
--
-- Refusal, by SQLSTATE: 55006 the lead is won, or is being won.
create function private.keep_quote_of_win() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if 'lead' = any (old.acceptance_left) or (
    exists (select from public.leads where id = old.lead_id and stage = 'won')
    and exists (select from public.leads where id = new.lead_id and stage <> 'won')
  ) then
    raise 'the client has accepted this quote, so it stays with its lead' using errcode = '55006';
  end if;
  return new;
end
$$;
create trigger keep_quote_of_win before update of lead_id on lead_quote_versions
  for each row when (
    old.status = 'accepted' and coalesce(old.kind, '') !~* '^\s*preliminary\s*$' and new.lead_id <> old.lead_id
  )
  execute function private.keep_quote_of_win();

-- Deletes a lead and says whether it did: one that is won, or whose quote was accepted just now, stays, and so does
-- the sales record of a job in one of the statuses `p_won`. A paper that somebody has filed on the lead just now goes
-- to its job: the lead's own papers are deleted with it.
create function delete_lead(p_org uuid, p_lead uuid, p_won text[]) returns boolean
language plpgsql set search_path = '' as $$
declare
  job uuid;
begin
  select linked_project_id into job from public.leads
  where id = p_lead and organisation_id = p_org and stage <> 'won' for update;
  if not found
    or exists (select from public.projects where id = job and status = any (p_won))
    -- Accepted, and the lead is still to be won for it.
    or exists (
      select from public.lead_quote_versions
      where lead_id = p_lead and status = 'accepted' and 'lead' = any (acceptance_left)
        and coalesce(kind, '') !~* '^\s*preliminary\s*$'
    )
  then
    return false;
  end if;
  -- A job that isn't the firm's counts as none.
  job := (select id from public.projects where id = job and organisation_id = p_org);
  update public.documents set lead_id = null, project_id = coalesce(project_id, job)
  where lead_id = p_lead and coalesce(project_id, job) is not null;
  delete from public.leads where id = p_lead;
  return found;
end
$$;

-- Gives a job the status and the contract sum of `p_award`, each where it is given, and keeps on record who set the
-- sum: both or nothing. False when the job is no longer as `p_read` says. `p_change` has the kind of the change, its
-- reason and who made it.
create function award_job(p_org uuid, p_project uuid, p_read jsonb, p_award jsonb, p_change jsonb) returns boolean
language plpgsql set search_path = '' as $$
declare
  stored public.projects;
  awarded public.projects;
begin
  select * into stored from public.projects where id = p_project and organisation_id = p_org for no key update;
  if not found or not to_jsonb(stored) @> p_read then
    return false;
  end if;
  awarded := jsonb_populate_record(stored, p_award);
  update public.projects set status = awarded.status, contract_sum = awarded.contract_sum where id = stored.id;
  if not found then
    return false;
  end if;
  -- No sum is not a sum of 0.
  if round(awarded.contract_sum, 2) is distinct from round(stored.contract_sum, 2) then
    insert into public.project_contract_sum_changes
      (organisation_id, project_id, from_amount, to_amount, kind, reason, changed_by)
    values (
      p_org, stored.id, round(stored.contract_sum, 2), round(awarded.contract_sum, 2),
      p_change ->> 'kind', p_change ->> 'reason', (p_change ->> 'changed_by')::uuid
    );
  end if;
  return true;
end
$$;
