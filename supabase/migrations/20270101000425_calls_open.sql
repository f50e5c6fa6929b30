-- Each member group has one voice call that is always there: whoever may write there may join it, and nobody is rung. The
-- call goes by the id of its group.

create function app.can_speak(p_call uuid) returns boolean
language plpgsql stable security definer set search_path = public, app, pg_temp as $$
begin
  return exists (select from member_groups where id = p_call) and app.can_send_chat(p_call);
end $$;

create function app.voice_call_of(p_slug text) returns uuid
language sql stable as $$ select case when p_slug ~ '^mg-[0-9a-f]{32}$' then substr(p_slug, 4)::uuid end $$;

create function public.tav_roomcall(p_slug text) returns uuid
language plpgsql stable security definer set search_path = public, app, pg_temp as $$
declare
  call uuid := app.voice_call_of(p_slug);
begin
  perform app.call_member();
  perform app.require_write('chat');
  if app.can_speak(call) is not true then
    raise exception 'Only members who can write here can join the voice call.';
  end if;
  return call;
end $$;
grant execute on function public.tav_roomcall to authenticated;
