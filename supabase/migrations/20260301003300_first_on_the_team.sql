-- Two orders or awards may put one company on a job's team at once. Each then looks which row came first: that one stays,
-- and whoever wrote the later one deletes it. The start of a transaction doesn't tell that: a row could turn up after the
-- other order had looked, and still be the earlier one. So they are written one after the other, each with the time then.
create function private.join_team_in_turn() returns trigger language plpgsql set search_path = '' as $$
begin
  -- Until the row is there for all to see.
  perform pg_advisory_xact_lock(hashtextextended('subcontractor_engagements ' || new.project_id, 0));
  new.created_at := clock_timestamp();
  return new;
end
$$;
create trigger join_team_in_turn before insert on subcontractor_engagements
  for each row when (new.created_at = now()) execute function private.join_team_in_turn();
