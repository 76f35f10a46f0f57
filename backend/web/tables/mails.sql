-- How an e-mail looks. Its plain text and everything else stand with the message.
create table if not exists platform.mails (
  message_id uuid primary key references platform.messages on delete cascade,
  html text not null,
  reply_to text[] not null default '{}'
);
