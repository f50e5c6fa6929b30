import type { About } from '../core/features/feature'

const list = { section: 'listView' }

export default {
  ahead: true,
  places: {
    home: {
      ...list,
      cat: 'home',
      who: 'everybody',
      also: ['#shop-counter', 'shop-counter'],
      menu: [0, 'Home'],
      search: ['🏠', 'Home', 'The front page', 'home start welcome', 10],
    },
    posts: { ...list, cat: 'all', also: ['#posts', 'explore'] },
    discussion: {
      ...list,
      cat: 'discussion',
      address: '#daily-update',
      search: [
        '📝',
        'Daily Update',
        'News, moments, photos and videos',
        'posts daily news photos videos feed old archive write share',
        20,
      ],
    },
    shoutouts: {
      ...list,
      cat: 'shoutouts',
      search: ['🙌', 'Shout-outs', 'Thank someone or celebrate a win', 'shoutouts thanks celebrate', 100],
    },
    challenges: {
      ...list,
      cat: 'challenges',
      search: ['⭐', 'Challenges', 'Activities and prompts for everyone', 'challenge weekly activities', 110],
    },
    thread: { who: 'everybody', item: '#post-', narrow: true },
  },
  owner: { compose: ['media', 60, '＋ Create an update'] },
  taps: [
    'data-feed-comments',
    'data-feed-share',
    'data-feed-tool',
    'data-social-follow',
    'data-social-repost',
    'data-social-download',
    'data-member-profile',
    'data-members-directory',
    'data-emoji-for',
    'data-edit-update',
    'data-photo',
    'close-lightbox',
    'compose',
    'like',
    'reply-focus',
    'share',
    'pin',
    'cancel-confirm',
    'ask-delete-*',
    'delete-thread',
    'delete-reply',
  ],
  offers: {
    TavroCommunity: [
      'composeUpdate',
      'prepareCommunityDraft',
      'prepareConnectPost',
      'openStudyQuestion',
      'refreshSocial',
      'showComment',
    ],
  },
  load: () => import('./feed'),
} satisfies About
