-- No lead stands on a stage that was removed: it would be in no column of the board. Leads that do so already may
-- stay, and are shown by their behaviour.

-- Refusal, by SQLSTATE: 55000 the stage is removed.
create function private.refuse_removed_stage() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  removed timestamptz;
begin
  if new.pipeline_stage_id is not distinct from old.pipeline_stage_id then
    return new;
  end if;
  -- Waits for somebody who is removing it, and keeps them waiting until the lead is there.
  select archived_at into removed from public.crm_pipeline_stages where id = new.pipeline_stage_id for share;
  if removed is not null then
    raise 'the stage is removed' using errcode = '55000';
  end if;
  return new;
end
$$;
create trigger refuse_removed_stage before insert or update of pipeline_stage_id on leads
  for each row when (new.pipeline_stage_id is not null) execute function private.refuse_removed_stage();

-- Refusal, by SQLSTATE: 55006 leads stand on the stage, and have to move first.
create function private.keep_stage_with_leads() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.leads where pipeline_stage_id = new.id) then
    raise 'leads stand on this stage' using errcode = '55006';
  end if;
  return new;
end
$$;
create trigger keep_stage_with_leads before update of archived_at on crm_pipeline_stages
  for each row when (old.archived_at is null and new.archived_at is not null)
  execute function private.keep_stage_with_leads();
