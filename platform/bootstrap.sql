-- What the hosted services bring along before the first migration runs: roles, sign-in and storage tables,
-- the change-feed publication, secrets, timed jobs and requests sent by the database.
-- May run again on a database that already has it.

create or replace function pg_temp.ensure_role(name text, options text) returns void language plpgsql as $$
begin
  if to_regrole(name) is null then
    execute format('create role %I %s', name, options);
  end if;
end $$;

select
  -- Owns what the migrations make. It passes row-level security and is no superuser, unless it was one before.
  pg_temp.ensure_role('postgres', 'login createdb createrole bypassrls'),
  pg_temp.ensure_role('anon', 'nologin'),
  pg_temp.ensure_role('authenticated', 'nologin'),
  pg_temp.ensure_role('service_role', 'nologin bypassrls'),
  pg_temp.ensure_role('authenticator', 'nologin noinherit'),
  pg_temp.ensure_role('supabase_auth_admin', 'nologin createrole'),
  pg_temp.ensure_role('supabase_storage_admin', 'nologin createrole');

grant anon, authenticated, service_role to authenticator;
grant anon, authenticated, service_role, supabase_storage_admin to postgres;
-- A project names a function that the service for tables calls before each request:
-- `alter role authenticator set pgrst.db_pre_request = …`.
grant authenticator to postgres with admin option;
grant set on parameter pgrst.db_pre_request to postgres;

do $$
begin
  execute format('alter database %I owner to postgres', current_database());
end $$;


-- The public schema opens new tables and functions to the page's roles, as hosted projects do.
grant usage on schema public to anon, authenticated, service_role;
grant all on schema public to postgres with grant option;
do $$
begin
  -- The first time only: a migration may have taken these rights away since.
  if to_regnamespace('auth') is null then
    alter default privileges for role postgres in schema public
      grant all on tables to anon, authenticated, service_role;
    alter default privileges for role postgres in schema public
      grant all on sequences to anon, authenticated, service_role;
    alter default privileges for role postgres in schema public
      grant all on functions to anon, authenticated, service_role;
  end if;
end $$;

create schema if not exists extensions;
grant usage on schema extensions to public;
grant all on schema extensions to postgres;

do $$
declare name text;
begin
  for name in select e.name from pg_available_extensions e where e.name in ('pgcrypto', 'uuid-ossp') loop
    execute format('create extension if not exists %I with schema extensions', name);
  end loop;
end $$;


-- Sign-in ---------------------------------------------------------------------------------------------------

create schema if not exists auth;
grant usage on schema auth to anon, authenticated, service_role, postgres, supabase_auth_admin;

-- Like the real ones, `users`, `identities` and `mfa_factors` fill in neither ids nor times.
create table if not exists auth.users (
  instance_id                uuid,
  id                         uuid primary key,
  aud                        text,
  role                       text,
  email                      text,
  encrypted_password         text,
  email_confirmed_at         timestamptz,
  invited_at                 timestamptz,
  confirmation_token         text,
  confirmation_sent_at       timestamptz,
  recovery_token             text,
  recovery_sent_at           timestamptz,
  email_change_token_new     text,
  email_change               text,
  email_change_sent_at       timestamptz,
  last_sign_in_at            timestamptz,
  raw_app_meta_data          jsonb,
  raw_user_meta_data         jsonb,
  is_super_admin             boolean,
  created_at                 timestamptz,
  updated_at                 timestamptz,
  phone                      text unique,
  phone_confirmed_at         timestamptz,
  phone_change               text default '',
  phone_change_token         text default '',
  confirmed_at               timestamptz generated always as (least(email_confirmed_at, phone_confirmed_at)) stored,
  email_change_token_current text default '',
  reauthentication_token     text default '',
  banned_until               timestamptz,
  is_sso_user                boolean not null default false,
  deleted_at                 timestamptz,
  is_anonymous               boolean not null default false
);
create unique index if not exists users_email_key on auth.users (email) where not is_sso_user;

create table if not exists auth.identities (
  id              uuid primary key,
  provider_id     text not null,
  user_id         uuid not null references auth.users on delete cascade,
  identity_data   jsonb not null,
  provider        text not null,
  last_sign_in_at timestamptz,
  created_at      timestamptz,
  updated_at      timestamptz,
  email           text generated always as (lower(identity_data ->> 'email')) stored,
  unique (provider_id, provider)
);
create index if not exists identities_user_id_idx on auth.identities (user_id);

create table if not exists auth.mfa_factors (
  id                 uuid primary key,
  user_id            uuid not null references auth.users on delete cascade,
  friendly_name      text,
  factor_type        text not null check (factor_type in ('totp', 'phone', 'webauthn')),
  status             text not null check (status in ('unverified', 'verified')),
  created_at         timestamptz not null,
  updated_at         timestamptz not null,
  secret             text,
  phone              text,
  last_challenged_at timestamptz
);
create unique index if not exists mfa_factors_user_friendly_name_unique
  on auth.mfa_factors (user_id, friendly_name) where trim(friendly_name) <> '';

create table if not exists auth.mfa_challenges (
  id          uuid primary key default gen_random_uuid(),
  factor_id   uuid not null references auth.mfa_factors on delete cascade,
  created_at  timestamptz not null default now(),
  verified_at timestamptz,
  ip_address  inet
);
create index if not exists mfa_challenges_factor_id_idx on auth.mfa_challenges (factor_id);

create table if not exists auth.sessions (
  id           uuid primary key default gen_random_uuid(),
  user_id      uuid not null references auth.users on delete cascade,
  created_at   timestamptz default now(),
  updated_at   timestamptz default now(),
  factor_id    uuid,
  aal          text check (aal in ('aal1', 'aal2', 'aal3')),
  not_after    timestamptz,
  refreshed_at timestamptz,
  user_agent   text,
  ip           inet,
  tag          text
);
create index if not exists sessions_user_id_idx on auth.sessions (user_id);

create table if not exists auth.mfa_amr_claims (
  id                    uuid primary key default gen_random_uuid(),
  session_id            uuid not null references auth.sessions on delete cascade,
  created_at            timestamptz not null default now(),
  updated_at            timestamptz not null default now(),
  authentication_method text not null,
  unique (session_id, authentication_method)
);

create table if not exists auth.refresh_tokens (
  id         bigint generated by default as identity primary key,
  token      text not null unique,
  user_id    uuid references auth.users on delete cascade,
  session_id uuid references auth.sessions on delete cascade,
  -- The token that this one took the place of.
  parent     text,
  revoked    boolean not null default false,
  created_at timestamptz default now(),
  updated_at timestamptz default now()
);
create index if not exists refresh_tokens_session_id_idx on auth.refresh_tokens (session_id, revoked);
create index if not exists refresh_tokens_parent_idx on auth.refresh_tokens (parent);

-- What an e-mail carries, as a digest. One row of a kind a member: a newer e-mail ends the older one.
create table if not exists auth.one_time_tokens (
  id         uuid primary key default gen_random_uuid(),
  user_id    uuid not null references auth.users on delete cascade,
  token_type text not null,
  token_hash text not null check (token_hash <> ''),
  relates_to text not null default '',
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (user_id, token_type)
);
create index if not exists one_time_tokens_token_hash_idx on auth.one_time_tokens (token_hash);

create or replace function auth.jwt() returns jsonb language sql stable as $$
  select nullif(current_setting('request.jwt.claims', true), '')::jsonb
$$;
create or replace function auth.uid() returns uuid language sql stable as $$
  select (nullif(current_setting('request.jwt.claims', true), '')::jsonb ->> 'sub')::uuid
$$;
create or replace function auth.role() returns text language sql stable as $$
  select nullif(current_setting('request.jwt.claims', true), '')::jsonb ->> 'role'
$$;
create or replace function auth.email() returns text language sql stable as $$
  select nullif(current_setting('request.jwt.claims', true), '')::jsonb ->> 'email'
$$;

grant all on all tables in schema auth to postgres, supabase_auth_admin;
grant all on all sequences in schema auth to postgres, supabase_auth_admin;


-- Files -----------------------------------------------------------------------------------------------------

create schema if not exists storage;
grant usage on schema storage to anon, authenticated, service_role;
grant all on schema storage to postgres, supabase_storage_admin;

create table if not exists storage.buckets (
  id                 text primary key,
  name               text not null unique,
  owner              uuid,
  owner_id           text,
  public             boolean default false,
  avif_autodetection boolean default false,
  file_size_limit    bigint,
  allowed_mime_types text[],
  created_at         timestamptz default now(),
  updated_at         timestamptz default now()
);

create table if not exists storage.objects (
  id               uuid primary key default gen_random_uuid(),
  bucket_id        text references storage.buckets,
  name             text,
  owner            uuid,
  owner_id         text,
  created_at       timestamptz default now(),
  updated_at       timestamptz default now(),
  last_accessed_at timestamptz default now(),
  metadata         jsonb,
  user_metadata    jsonb,
  path_tokens      text[] generated always as (string_to_array(name, '/')) stored,
  version          text,
  unique (bucket_id, name)
);

alter table storage.buckets enable row level security;
alter table storage.objects enable row level security;
-- Policies are made by the owner of a table, and the migrations make policies on both.
alter table storage.buckets owner to supabase_storage_admin;
alter table storage.objects owner to supabase_storage_admin;
grant all on storage.buckets, storage.objects to anon, authenticated, service_role, postgres;

create or replace function storage.foldername(name text) returns text[] language sql immutable as $$
  select parts[:cardinality(parts) - 1] from string_to_array(name, '/') as parts
$$;
create or replace function storage.filename(name text) returns text language sql immutable as $$
  select parts[cardinality(parts)] from string_to_array(name, '/') as parts
$$;
create or replace function storage.extension(name text) returns text language sql immutable as $$
  select substring(storage.filename(name) from '\.([^.]*)$')
$$;

-- A row deleted by SQL would leave its bytes behind. The storage service sets the setting for its own deletes.
create or replace function storage.protect_delete() returns trigger language plpgsql as $$
begin
  if coalesce(current_setting('storage.allow_delete_query', true), '') <> 'true' then
    raise exception 'Direct deletion from storage tables is not allowed. Use the Storage API instead.'
      using errcode = '42501';
  end if;
  return null;
end $$;
create or replace trigger protect_delete before delete on storage.buckets
  for each statement execute function storage.protect_delete();
create or replace trigger protect_delete before delete on storage.objects
  for each statement execute function storage.protect_delete();


-- Outbox ----------------------------------------------------------------------------------------------------
-- Every e-mail that the site has sent. Read by the outbox page alone.

create schema if not exists platform;

create table if not exists platform.outbox (
  id        bigint generated always as identity primary key,
  recipient text not null,
  subject   text not null,
  text      text not null,
  html      text not null,
  sent_at   timestamptz not null default now()
);


-- Change feed -----------------------------------------------------------------------------------------------

create schema if not exists realtime;

-- Every change of a published table, until the feed has taken it: `delete from realtime.changes returning *`.
create table if not exists realtime.changes (
  id           bigint generated always as identity primary key,
  changed_at   timestamptz not null default clock_timestamp(),
  schema_name  text not null,
  table_name   text not null,
  -- INSERT, UPDATE or DELETE
  type         text not null,
  record       json,
  old_record   json
);

create or replace function realtime.record_change() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  insert into realtime.changes (schema_name, table_name, type, record, old_record)
  values (
    tg_table_schema, tg_table_name, tg_op,
    case when tg_op <> 'DELETE' then to_json(new) end,
    case when tg_op <> 'INSERT' then to_json(old) end
  );
  return null;
end $$;

-- Puts the trigger on what the publication names and takes it from what it no longer names.
create or replace function realtime.follow_publication() returns event_trigger
language plpgsql security definer set search_path = '' as $$
declare target regclass;
begin
  for target in
    select format('%I.%I', schemaname, tablename)::regclass
    from pg_catalog.pg_publication_tables where pubname = 'supabase_realtime'
    except
    select tgrelid::regclass from pg_catalog.pg_trigger where tgname = 'record_change'
  loop
    execute format('create trigger record_change after insert or update or delete on %s
      for each row execute function realtime.record_change()', target);
  end loop;
  for target in
    select tgrelid::regclass from pg_catalog.pg_trigger where tgname = 'record_change' and tgparentid = 0
    except
    select format('%I.%I', schemaname, tablename)::regclass
    from pg_catalog.pg_publication_tables where pubname = 'supabase_realtime'
  loop
    execute format('drop trigger record_change on %s', target);
  end loop;
end $$;

-- Which of some changed rows each caller may read at this moment: the policies decide, as for any request. `p_query`
-- finds the rows of the keys `$1`; each caller is `{"role": …, "claims": {…}}`, told by its place in the list.
create or replace function realtime.readable(p_query text, p_keys json, p_callers json)
returns table (caller int, change int, problem text) language plpgsql as $$
declare one record;
begin
  for one in select value, ordinality::int - 1 as place from json_array_elements(p_callers) with ordinality loop
    caller := one.place;
    begin
      perform
        set_config('request.jwt.claims', one.value ->> 'claims', true),
        set_config('role', one.value ->> 'role', true);
      for change in execute p_query using p_keys loop
        return next;
      end loop;
    exception when others then
      problem := sqlerrm;
      return next;
      problem := null;
    end;
  end loop;
end $$;

drop event trigger if exists follow_publication;
create event trigger follow_publication on ddl_command_end
  when tag in ('CREATE PUBLICATION', 'ALTER PUBLICATION', 'CREATE TABLE')
  execute function realtime.follow_publication();

do $$
begin
  if not exists (select from pg_publication where pubname = 'supabase_realtime') then
    create publication supabase_realtime;
    alter publication supabase_realtime owner to postgres;
  end if;
end $$;


-- Secrets ---------------------------------------------------------------------------------------------------
-- Readable by their owner alone. They are kept as they are: whoever holds this folder would hold the key too.

create schema if not exists vault;
grant usage on schema vault to postgres, service_role;

create table if not exists vault.secrets (
  id          uuid primary key default gen_random_uuid(),
  name        text unique,
  description text not null default '',
  secret      text not null,
  created_at  timestamptz not null default now(),
  updated_at  timestamptz not null default now()
);

create or replace view vault.decrypted_secrets as
  select id, name, description, secret as decrypted_secret, created_at, updated_at from vault.secrets;

create or replace function vault.create_secret(
  new_secret text, new_name text default null, new_description text default ''
) returns uuid language sql security definer set search_path = '' as $$
  insert into vault.secrets (secret, name, description)
  values (new_secret, new_name, coalesce(new_description, '')) returning id
$$;

create or replace function vault.update_secret(
  secret_id uuid, new_secret text default null, new_name text default null, new_description text default null
) returns void language sql security definer set search_path = '' as $$
  update vault.secrets set
    secret = coalesce(new_secret, secret),
    name = coalesce(new_name, name),
    description = coalesce(new_description, description),
    updated_at = now()
  where id = secret_id
$$;

revoke all on function vault.create_secret, vault.update_secret from public;
grant execute on function vault.create_secret, vault.update_secret to postgres, service_role;
grant select, delete on vault.secrets, vault.decrypted_secrets to postgres, service_role;


-- Timed jobs ------------------------------------------------------------------------------------------------
-- Kept by name, times in UTC. They run when somebody asks for it.

create schema if not exists cron;
grant usage on schema cron to postgres;

create table if not exists cron.job (
  jobid    bigint generated always as identity primary key,
  jobname  text unique,
  schedule text not null,
  command  text not null,
  active   boolean not null default true
);

-- What became of each run; nothing is written down here.
create table if not exists cron.job_run_details (
  runid    bigint generated always as identity primary key,
  jobid    bigint,
  status   text,
  end_time timestamptz
);

create or replace function cron.schedule(job_name text, schedule text, command text) returns bigint
language sql security definer set search_path = '' as $$
  insert into cron.job (jobname, schedule, command) values (job_name, schedule, command)
  on conflict (jobname) do update set schedule = excluded.schedule, command = excluded.command, active = true
  returning jobid
$$;

create or replace function cron.unschedule(job_name text) returns boolean
language plpgsql security definer set search_path = '' as $$
begin
  delete from cron.job where jobname = job_name;
  if not found then
    raise exception 'could not find valid entry for job ''%''', job_name;
  end if;
  return true;
end $$;

revoke all on function cron.schedule, cron.unschedule from public;
grant execute on function cron.schedule, cron.unschedule to postgres;
grant select on cron.job to postgres;
grant select, delete on cron.job_run_details to postgres;


-- Requests sent by the database -----------------------------------------------------------------------------
-- Queued here and sent after the commit: `delete from net.http_request_queue returning *`.

create schema if not exists net;
grant usage on schema net to postgres, service_role;

create table if not exists net.http_request_queue (
  id                   bigint generated always as identity primary key,
  method               text not null,
  url                  text not null,
  -- Goes into the address behind the question mark.
  params               jsonb not null default '{}',
  headers              jsonb not null default '{}',
  body                 jsonb,
  timeout_milliseconds int not null
);

create or replace function net.http_post(
  url text,
  body jsonb default '{}',
  params jsonb default '{}',
  headers jsonb default '{"Content-Type": "application/json"}',
  timeout_milliseconds int default 5000
) returns bigint language sql security definer set search_path = '' as $$
  insert into net.http_request_queue (method, url, params, headers, body, timeout_milliseconds)
  values ('POST', url, params, headers, body, timeout_milliseconds) returning id
$$;

revoke all on function net.http_post from public;
grant execute on function net.http_post to postgres, service_role;
