-- Changes some options of a pipeline and gives all of them, or null where there is no such pipeline. In one statement,
-- so that two people who change different options keep both. Only those of `p_keys` are kept.
create function change_pipeline_options(p_org uuid, p_pipeline uuid, p_patch jsonb, p_keys text[]) returns jsonb
language sql set search_path = '' as $$
  update public.crm_pipelines set
    settings = (
      select coalesce(jsonb_object_agg(key, value), '{}')
      from jsonb_each(case jsonb_typeof(settings) when 'object' then settings else '{}' end || p_patch)
      where key = any (p_keys)
    ),
    updated_at = now()
  where id = p_pipeline and organisation_id = p_org
  returning settings
$$;
