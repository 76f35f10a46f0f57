-- What a person did with a conversation with the assistant. The conversation itself stands in `chat_threads`.
create table if not exists platform.chat_states (
  thread_id uuid primary key references public.chat_threads on delete cascade,
  -- What the assistant wrote after this is unread.
  read_at timestamptz,
  archived_at timestamptz
);
