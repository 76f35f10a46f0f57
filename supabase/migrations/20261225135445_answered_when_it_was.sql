-- A call that found no signal comes later than it happened, and may have been the first answer all the same.
create or replace function note_first_response() returns trigger language plpgsql set search_path = '' as $$
begin
  update public.leads set first_responded_at = new.created_at
    where id = new.lead_id and (first_responded_at is null or first_responded_at > new.created_at);
  return null;
end
$$;
