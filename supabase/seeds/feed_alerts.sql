-- What members have heard of in the demo town: comments on their posts and answers to them. The last day is unread.

insert into tav_activity_notifications (recipient_id, kind, title, reply_id, thread_id, created_at, read_at)
select
  hearer, kind, app.display_name(comment.author_id) || did, comment.id, post.id, comment.created_at,
  case when comment.created_at < now() - interval '1 day' then comment.created_at + interval '1 hour' end
from replies comment
join threads post on post.id = comment.thread_id
left join replies above on above.id = comment.parent_id
cross join lateral (values
  (above.author_id, 'reply', ' replied to your comment'),
  (nullif(post.author_id, above.author_id), 'comment', ' commented on your post')
) told (hearer, kind, did)
where comment.status = 'visible' and post.status = 'visible' and hearer <> comment.author_id;
