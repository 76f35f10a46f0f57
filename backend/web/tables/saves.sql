-- What phones have saved under an id of their own, with the answer: it is given again when the first one was lost.
create table if not exists platform.saves (
  user_id uuid not null references auth.users on delete cascade,
  save_id text not null,
  -- The address and the body, so that something else under the same id is told from the same thing.
  asked text not null,
  status int not null,
  answer text not null,
  saved_at timestamptz not null,
  primary key (user_id, save_id)
);
