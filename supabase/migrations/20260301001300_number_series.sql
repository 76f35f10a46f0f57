-- Numbers that are given once: those of jobs, purchase orders and estimate revisions.

create table private.number_series (
  owner_id uuid not null,
  kind text not null,
  last_number bigint not null,
  primary key (owner_id, kind)
);

-- Two callers at once wait for each other on the row, so no number is given twice.
create function private.next_in_series(owner uuid, series text, taken bigint) returns bigint
language sql security definer set search_path = '' as $$
  insert into private.number_series as numbers (owner_id, kind, last_number)
  values (owner, series, coalesce(taken, 0) + 1)
  on conflict (owner_id, kind)
    do update set last_number = greatest(numbers.last_number + 1, excluded.last_number)
  returning last_number
$$;

-- The next number of a job's series: 'po' for purchase orders, 'estimate_rev' for estimate revisions. Numbers that
-- rows already carry are passed over, also those that were given without this series.
create function next_project_number(p_project uuid, p_kind text) returns bigint
language plpgsql set search_path = '' as $$
begin
  if not exists (select from public.projects where id = p_project) then
    raise 'No such project' using errcode = 'no_data_found';
  end if;
  return private.next_in_series(p_project, p_kind, case p_kind
    when 'po' then (
      select max(substring(po_number from '^PO-.*-(\d{1,9})$')::bigint) from public.work_orders
      where project_id = p_project
    )
    when 'estimate_rev' then (
      select max(revision_number) from public.estimate_revisions where project_id = p_project
    )
  end);
end
$$;

-- The next job number of an organisation.
create function next_org_number(p_org uuid, p_kind text default 'project') returns bigint
language plpgsql set search_path = '' as $$
begin
  if not exists (select from public.organisations where id = p_org) then
    raise 'No such organisation' using errcode = 'no_data_found';
  end if;
  return private.next_in_series(p_org, p_kind, case p_kind
    when 'project' then (
      select max(substring(project_number from '^\d{1,9}$')::bigint) from public.projects
      where organisation_id = p_org
    )
  end);
end
$$;
