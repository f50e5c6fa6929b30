// The settings of this deployment. Everything here is public: it travels to every visitor.
window.FORUM_CONFIG = {
  examPracticeEnabled: true,
  // Address and public key (sb_publishable_…) of the hosted backend project.
  supabaseUrl: 'https://YOUR-PROJECT.supabase.co',
  supabaseAnonKey: '',
  // Where large files go: the project's own storage address, https://YOUR-PROJECT.storage.supabase.co.
  storageUrl: '',
  // Address of the service for calls and classes (wss://…).
  roomUrl: '',
  // Where members write about their data; empty: the page names the moderators.
  privacyEmail: '',
  // Site key of the sign-in form's CAPTCHA widget; empty: no CAPTCHA.
  turnstileSiteKey: '',
  // Public half of the web-push key pair; empty: the switch for notifications stays hidden.
  vapidPublicKey: '',
  // The public site address in shared links; empty: the address the page was opened from.
  publicUrl: '',
  // The map that a post's place opens: any service that knows /maps?q=<latitude>,<longitude> and /maps/search/?query=<place>.
  mapUrl: 'https://www.google.com',
  // Where WhatsApp takes a number, a text for it, or both.
  whatsAppUrl: 'https://wa.me/',
  // What stands in an empty e-mail field.
  exampleEmail: 'you@example.com',
  // Where YouTube videos play; the id of the video follows.
  playerUrl: 'https://www.youtube-nocookie.com/embed/',
  // The Android app offered for download; no link while the address is empty.
  androidApp: { url: '', version: '', size: '' },
  // Where the owner looks after hosting and database; empty: no links.
  dashboards: { hosting: '', database: '' },
  // Price texts of the two kinds of advert, as "₦3,000 a week"; empty: the packages alone name prices.
  adRates: { banner: '', sidebar: '' },
  payments: {
    enabled: true,
    currency: 'NGN',
    presets: [500, 1000, 2000, 5000],
    sponsorPresets: [5000, 10000, 20000, 50000],
    minNaira: 100,
    maxNaira: 5000000,
  },
}
