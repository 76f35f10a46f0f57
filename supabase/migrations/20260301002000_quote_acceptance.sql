-- A job is built for one price, so a lead has one accepted contract quote, also when two versions are accepted in the same
-- moment.

-- What still has to follow from an acceptance, while it is under way and after it broke off; null when all is done.
alter table lead_quote_versions add acceptance_left text[];

-- Accepts a version, with its stamps, and says whether it still was in one of the statuses `p_from`. `p_known` are the
-- accepted versions that the caller has taken into account; null for a preliminary quote, which stands beside any other.
--
-- Refusal, by SQLSTATE: 55000 another contract quote of the lead has been accepted meanwhile.
create function accept_quote_version(p_version jsonb, p_from text[], p_known uuid[] default null) returns boolean
language plpgsql set search_path = '' as $$
declare
  accepted public.lead_quote_versions := jsonb_populate_record(null::public.lead_quote_versions, p_version);
begin
  if p_known is not null then
    -- Those of one lead wait for each other, so the last of them sees the first.
    perform id from public.leads where id = accepted.lead_id for no key update;
    if exists (
      select from public.lead_quote_versions
      where lead_id = accepted.lead_id and id <> accepted.id and id <> all (p_known) and status = 'accepted'
        and coalesce(kind, '') !~* '^\s*preliminary\s*$'
    ) then
      raise 'another version is accepted' using errcode = '55000';
    end if;
  end if;

  update public.lead_quote_versions set
    status = 'accepted',
    accepted_at = accepted.accepted_at,
    accepted_by_name = accepted.accepted_by_name,
    accepted_by_user_id = accepted.accepted_by_user_id,
    accepted_method = accepted.accepted_method,
    accepted_signature_request_id = accepted.accepted_signature_request_id,
    acceptance_left = accepted.acceptance_left
  where id = accepted.id and lead_id = accepted.lead_id and status = any (p_from);
  return found;
end
$$;
