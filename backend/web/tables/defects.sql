-- Which company is to mend a defect, once it has been assigned to one.
create table if not exists platform.defect_companies (
  defect_id uuid primary key references public.defect_items on delete cascade,
  company_id uuid not null references public.companies on delete cascade
);
