-- Papers that were recorded as entries: what the person confirmed, beside the rows of the firm that it became.
create table if not exists platform.entries (
  id uuid primary key default gen_random_uuid(),
  organisation_id uuid not null references public.organisations on delete cascade,
  project_id uuid not null references public.projects on delete cascade,
  kind text not null,
  document_id uuid references public.documents on delete set null,
  entered jsonb not null,
  -- The fields whose values came off the photo.
  read_fields text[] not null default '{}',
  answer jsonb not null,
  recorded_by uuid references public.profiles,
  created_at timestamptz not null
);
create unique index if not exists entries_document on platform.entries (document_id, kind);
