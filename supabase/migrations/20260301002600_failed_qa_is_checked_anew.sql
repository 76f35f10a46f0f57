-- A unit that failed its QA is checked anew: the lines of its checklist are open again, and the photos of the last
-- check count no longer. They stay on the job, as photos of the failure.

create function private.check_anew() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.joinery_stage_checks set done_at = null, measured_value = null, photo_document_id = null
  where stage_id = new.stage_id and superseded_at is null;
  update public.documents set source_type = 'joinery_stage_action', source_id = new.id::text
  where organisation_id = new.organisation_id
    and source_type = 'joinery_unit_stage' and source_id = new.stage_id::text;
  return null;
end
$$;
create trigger failed_qa after insert on joinery_stage_actions
  for each row when (new.action = 'qa_fail') execute function private.check_anew();
