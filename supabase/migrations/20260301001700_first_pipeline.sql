-- Every firm starts with a pipeline: without one it couldn't change its stages, as there would be nothing to change. It
-- is the template "standard" of `domain/crm/pipeline-template-data.ts`.

create function private.add_first_pipeline(firm uuid) returns void language sql set search_path = '' as $$
  with pipeline as (
    insert into public.crm_pipelines (organisation_id, name, description, template_key, position, is_default)
    select firm, 'Sales', 'Every enquiry, from first contact to won or lost.', 'standard', 0, true
    where not exists (select from public.crm_pipelines where organisation_id = firm)
    returning id
  )
  insert into public.crm_pipeline_stages
    (organisation_id, pipeline_id, name, behaves_like, position, colour, rotting_days, guidance)
  select firm, pipeline.id, stage.name, stage.behaves_like, stage.position, stage.colour, stage.rotting_days, stage.guidance
  from pipeline, (values
    (0, 'Enquiry', 'enquiry', 'slate', 2, 'Answer it and decide whether it is worth a site visit.'),
    (1, 'Site visit', 'site_visit', 'blue', 7, 'Get on site, scope it and take photos.'),
    (2, 'Estimating', 'estimating', 'yellow', 14, 'Price the job from the plans and the site notes.'),
    (3, 'Quote submitted', 'quote_submitted', 'orange', 10, 'The client has the price. Chase it if it goes quiet.'),
    (4, 'Negotiation', 'negotiation', 'violet', 14, 'Working through price and scope with the client.'),
    (5, 'Won', 'won', 'green', null, 'Turn it into the job.'),
    (6, 'Lost', 'lost', 'red', null, 'Record why, so Win & loss can learn from it.'),
    (7, 'On hold', 'on_hold', 'gray', null, 'The client has paused. Set a date to check back.')
  ) stage (position, name, behaves_like, colour, rotting_days, guidance)
$$;

select private.add_first_pipeline(id) from organisations;

-- With the rights of its owner: whoever may start a firm needs none on pipelines.
create function private.start_with_pipeline() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform private.add_first_pipeline(new.id);
  return null;
end
$$;
create trigger start_with_pipeline after insert on organisations
  for each row execute function private.start_with_pipeline();
