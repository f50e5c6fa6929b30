-- Each community room and each member group has one voice call that is always there: whoever may write there may join
-- it, and nobody is rung. The call goes by the id of its room or group.

create function app.can_speak(p_call uuid) returns boolean
language plpgsql stable security definer set search_path = public, app, pg_temp as $$
begin
  return coalesce(app.can_post_in_room((select slug from chat_groups where id = p_call)), false)
    or exists (select from member_groups where id = p_call) and app.can_send_chat(p_call);
end $$;

create function public.tav_roomcall(p_slug text) returns uuid
language plpgsql stable security definer set search_path = public, app, pg_temp as $$
declare
  call uuid := coalesce(
    (select id from chat_groups where slug = p_slug),
    case when p_slug ~ '^mg-[0-9a-f]{32}$' then substr(p_slug, 4)::uuid end);
begin
  perform app.call_member();
  perform app.require_write('chat');
  if not app.can_speak(call) then
    raise exception 'Only members who can write here can join the voice call.';
  end if;
  return call;
end $$;
grant execute on function public.tav_roomcall to authenticated;
