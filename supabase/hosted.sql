-- Run once by hand on the hosted project, after `supabase db push`; running it again does no harm.
-- It needs extensions that the migrations do without.
--
-- Before it, put the project's own address and its service key into the vault, each once:
--   select vault.create_secret('https://<project>.supabase.co', 'project_url');
--   select vault.create_secret('<service key>', 'service_key');
-- E-mail also needs the key of the mail service:
--   select vault.create_secret('<key>', 'resend_api_key');
-- And name the owner of the site, who must have signed in once:
--   select app.set_owner((select id from auth.users where email = '<address>'));

create extension if not exists pg_cron;
create extension if not exists pg_net;

-- Calls a server function. Nobody waits for its answer.
create or replace function app.call_server(p_name text) returns void
language plpgsql security definer set search_path = '' as $$
declare
  address text := (select decrypted_secret from vault.decrypted_secrets where name = 'project_url');
  service_key text := (select decrypted_secret from vault.decrypted_secrets where name = 'service_key');
begin
  if address is null or service_key is null then
    raise exception 'Put project_url and service_key into the vault first.';
  end if;
  perform net.http_post(
    url := address || '/functions/v1/' || p_name,
    body := '{}'::jsonb,
    headers := jsonb_build_object('content-type', 'application/json', 'authorization', 'Bearer ' || service_key)
  );
end $$;
revoke all on function app.call_server from public, anon, authenticated;

-- What waits in the outboxes goes out every minute.
select cron.schedule('send-mail', '* * * * *', $$select app.call_server('tavro-mail')$$);
select cron.schedule('send-push', '* * * * *', $$select app.call_server('tavro-push')$$);

-- Times are in UTC, an hour behind Nigeria: the night's work begins when the day there has ended. Each job looks at
-- the date itself and does nothing on the wrong one.
select cron.schedule('monthly-winners', '5 23 * * *', 'select app.job_monthly_winners()');
select cron.schedule('flag-points', '30 23 * * *', 'select app.job_flag_points()');
select cron.schedule('forget-bank-details', '45 23 * * *', 'select app.job_forget_bank_details()');
select cron.schedule('referral-week', '0 23 * * 0', 'select app.job_referral_week()');
