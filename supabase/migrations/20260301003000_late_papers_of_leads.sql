-- The same as before, and a paper that somebody has filed on the lead just now goes to its job: the lead's own papers are
-- deleted with it.
create or replace function delete_lead(p_org uuid, p_lead uuid, p_won text[]) returns boolean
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
