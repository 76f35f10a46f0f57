-- A person's mobile number, and the code that shows it is theirs. Only the code's hash is kept.
create table if not exists platform.mobile_numbers (
  user_id uuid primary key references auth.users on delete cascade,
  phone text not null,
  code_hash text,
  tries smallint not null default 0,
  expires_at timestamptz,
  confirmed_at timestamptz
);
