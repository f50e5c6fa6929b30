import type { Page } from '@playwright/test'
import { untilHearing } from '../support/hearing.ts'
import { features, places } from '../support/places.ts'
import { expect, type JourneyTown, type Member, test } from '../support/town.ts'

/**
 * What the site offers to others by global objects: the Android app, pages of the town's own and features call these, so no
 * name here is ever changed in passing.
 *
 * One line an object, in alphabetical order: its functions, and in brackets what is only read. Its code comes with its
 * feature's place or game, or by a line in `OPENED`.
 */
const OFFERED = {
  ArkeloWordSearch: 'makePuzzle path [words]',
  TavroAdminControl: 'renderMyLimits renderPanel sync [settings]',
  TavroArena: 'sync',
  TavroArtisans: 'sync',
  TavroArtists: 'button canDirectUpload check isOwner load name open openReviews openUpload',
  TavroAyoEngine: 'choose legal play side start valid',
  TavroBirthdays: 'badge count refresh render',
  TavroBusiness: 'isService requestNotes requirePaymentConfirmation selection sync',
  TavroCalendar: 'reload sync',
  TavroCallLog: 'open',
  TavroCallTools: 'reset stop sync',
  TavroChat: 'contact open',
  TavroChatEmoji: 'close',
  TavroChatRooms: 'render',
  TavroCommunity: `avatarUrl businessSignup composeUpdate isRegistered openArena openArtisans openGround openLiveMeeting
    openSaleApp openSecurity openSitePage openStaff openStudyQuestion openVoice openVoting prepareCommunityDraft
    prepareConnectPost refreshInterface refreshLive refreshLiveAccess refreshSocial refreshStaffAccess reviewMediaUrl signIn
    toast [canStartNewLive category chatContext client connectionPosts connectPosts isLiveHost isModerator isSiteModerator
    liveClasses liveStartAccess monthlyPrizes openPostId publicMemberProfiles searchData session sitePageId socialPeople
    socialPosts staffAccess studyQuestions view]`,
  TavroCreatorReview: 'refresh status',
  TavroCreatorTransfer: 'start',
  TavroDigitalClassroom: 'close open',
  TavroDJs: 'open',
  TavroExams: 'pause render reset',
  TavroExpedition: 'menu [active]',
  TavroExpeditionEngine: 'create height pathX road snapshot step valid world [count]',
  TavroExpeditionView: 'create',
  TavroFamily: 'sync',
  TavroGameAccess: 'allowed sync',
  TavroGames: 'renderVisibility',
  TavroGround: 'context openRoom sync',
  TavroGroundReferrals: 'sync',
  TavroHeritage: 'sync',
  TavroHills3D: 'create',
  TavroHillsAudio: 'effect set stop',
  TavroHillsEngine: 'create enemyPosition level snapshot step validSave [count]',
  TavroHomeAbroad: 'sync',
  TavroHumans: 'build',
  TavroLeaders: 'render',
  TavroLearn: 'sync',
  TavroLiveAudio: 'mount refresh resync toggleMicrophone [state]',
  TavroLiveAudioContext: `endSession join leave refreshPresentation refreshSessions render setHostCamera setMicrophone setup
    shareMyScreen shareTeachingBoard stopTeachingBoard toggleSound [active canShareScreen client connectionError
    connectionState currentSpeakers hasVideo iAmSharing isPresenter isStarting liveView media meeting members microphone
    needsAudio room session soundOff userId userLeft]`,
  TavroLiveHall: `endPrompt microphoneChecked mount prepareToStart refresh setAudioState [cameraEnabled]`,
  TavroLiveHands: 'check finishTurn mount toggleHand [state]',
  TavroLiveRoom: 'end goLive stopRecording',
  TavroLiveStage: 'bind closeScreen presentation renderSession reveal syncScreen toggleScreen',
  TavroLudo: 'render',
  TavroLudoDice3D: 'mount',
  TavroLudoEngine: 'legal position practiceAction practiceState [COLOURS HOUSES LANES ROUTE SAFE]',
  TavroMediaEditor: 'clearLocation edit locationText',
  TavroMeetingInvite: 'share',
  TavroMeetingLinks: 'afterConfigure fields forSession hostCard openLink refresh request signature [own]',
  TavroMeetingRoom: 'refresh wait [state]',
  TavroMemberGroups: 'manage sync',
  TavroMembers: 'directory open',
  TavroNotify: 'hide show',
  TavroOpportunities: 'render setStaffEntries',
  TavroPay: 'donate open refresh sponsor',
  TavroPOS: 'sync',
  TavroPOSMath: 'format line money quantity total',
  TavroPrivateCalls: 'context start testRingtone',
  TavroPrivateLive: 'hostPanel isReady joinView sync',
  TavroProfessional: 'sync',
  TavroPush: 'check forget',
  TavroRecorder: 'start stop [active]',
  TavroReferral: 'open redirectUrl refresh signupData',
  TavroRescueEngine: `aimSolution aimTarget create height obstacleHit pathX reload road shoot snapshot step valid world
    [count difficulties]`,
  TavroRescueStory: 'mission [acts missions summary title]',
  TavroRoomVoice: 'join leave',
  TavroSanta: 'play',
  TavroScanner: 'close code matches open',
  TavroSearch: 'close open',
  TavroSocial: 'follow followers followStatus refresh unlockSound',
  TavroStaff: 'context refresh sync',
  TavroStudy: 'pause render reset',
  TavroSweetAudio: 'effect set stop',
  TavroSweetEngine: 'adjacent findMove matches shuffle start swap valid [places]',
  TavroTalent: 'sync',
  TavroTeachingBoard: 'close open',
  TavroVantu: 'addLocalVideo openReviewQueue refresh sync',
  TavroVantuUpload: 'close open [limits]',
  TavroViveverove: 'openUpload stop sync',
  TavroVoice: 'sync',
  TavroVoting: 'sync',
  TavroWhotEngine: 'action botMove canPlay cleanCfg deck score start [BOT_NAMES DEFAULT_CFG SHAPES]',
  TavroWhotFX: 'banner lose on set unlock win',
  TavroWhotOnline: 'active lobby look render',
  TavroWhotUI: 'card cfgBtn cfgPanel cfgSummary getCfg render rules soundBtn',
}

/** What brings code that no place of the menus brings. */
const OPENED = [
  'TavroCommunity.openArena',
  'TavroCommunity.openArtisans',
  'TavroCommunity.openSaleApp',
  'TavroCommunity.openVoice',
  'TavroCommunity.openVoting',
  'TavroLiveRoom.stopRecording',
  'TavroMeetingLinks.openLink',
  'TavroPay.refresh',
  'TavroRecorder.stop',
  'TavroRoomVoice.leave',
  'TavroDigitalClassroom.open',
]

/** What begins the games whose 3D code comes with the first round. */
const PLAYED = [
  '[data-la=practice]',
  '[data-te=begin]',
  '.te-card [data-te=exit]',
  '[data-te=classic]',
  '[data-aha=play]',
]

/** What of these names is not there yet: "TavroChat.open". */
const missing = (page: Page, offered: Record<string, string>) =>
  page.evaluate((offered) => {
    const here = window as unknown as Record<string, Record<string, unknown> | undefined>
    return Object.entries(offered).flatMap(([object, names]) => {
      const [called = '', read = ''] = names.split('[')
      const isThere = (name: string, isCalled: boolean) =>
        isCalled ? typeof here[object]?.[name] === 'function' : name in (here[object] ?? {})
      return [
        ...(called.match(/\w+/g) ?? []).filter((name) => !isThere(name, true)),
        ...(read.match(/\w+/g) ?? []).filter((name) => !isThere(name, false)),
      ].map((name) => `${object}.${name}`)
    })
  }, offered)

const tap = (page: Page, controls: Record<string, string>[]) =>
  page.evaluate((controls) => {
    for (const dataset of controls) {
      const button = document.createElement('button')
      Object.assign(button.dataset, dataset)
      document.body.append(button)
      button.click()
      button.remove()
    }
  }, controls)

test('others find every global object with its operations', async ({ town, page, memberPage }) => {
  // What fetches its own code is there from the first moment, for visitors too, and so is all of `TavroCommunity`.
  await page.goto('/')
  await page.waitForFunction(() => window.TavroCommunity)
  const offers = features.flatMap(({ offers = {} }) => Object.entries(offers))
  const atOnce = Object.fromEntries(offers.map(([name, names]) => [name, names.join(' ')]))
  expect(await missing(page, { ...atOnce, TavroCommunity: OFFERED.TavroCommunity })).toEqual([])

  const member = await memberPage(await town.member({ owner: true }))
  await member.goto('/')
  await expect(member.getByRole('heading', { name: 'Latest posts' })).toBeVisible()
  // Some places open for moderators alone.
  await member.waitForFunction(() => window.TavroCommunity.isModerator)
  // Whoever wants to make a sound asks first, long before anybody has called.
  await member.waitForFunction(() => window.TavroPrivateCalls?.context?.().call === null)
  await tap(
    member,
    [...places.keys()].map((action) => ({ action })),
  )
  await member.evaluate(async (calls) => {
    for (const call of calls) {
      const [object, name] = call.split('.') as [string, string]
      await (window as unknown as Record<string, Record<string, () => unknown>>)[object]![name]!()
    }
  }, OPENED)
  await tap(member, [{ action: 'games' }])
  await expect(member.locator('#gamesHub')).toBeVisible()
  const games = await member
    .locator('#gamesHub [data-game]')
    .evaluateAll((all) => all.map((one) => one.dataset.game!))
  await tap(
    member,
    games.map((game) => ({ game })),
  )
  for (const control of PLAYED) await member.locator(control).dispatchEvent('click')
  await expect.poll(() => missing(member, OFFERED)).toEqual([])
})

interface Scene {
  town: JourneyTown
  member: Page
  moderator: Page
  neighbour: Member
}

/** Window events, each after what sends it, in the order in which a member comes to them. */
const SENT: Record<string, (scene: Scene) => Promise<unknown>> = {
  'tavro-auth-changed': async () => {},
  'tavro-birthdays': async () => {},
  'tavro-follow-changed': ({ member, neighbour }) =>
    member.evaluate((id) => window.TavroSocial!.follow(id, 'request'), neighbour.id),
  'tavro-chat-changed': async ({ town, member, neighbour }) => {
    await untilHearing(member)
    const me = await member.evaluate(() => window.TavroCommunity.session!.user.id)
    await town.as(neighbour, `select tav_chat_direct_action('request', $1)`, [me])
  },
  'tavro-live-access-updated': ({ member }) => tap(member, [{ action: 'live' }]),
  'tavro-live-requests-changed': async ({ member }) => {
    await member.getByRole('button', { name: '🔴 Tavro Live' }).tap()
    await member.getByLabel('Topic for this live session').fill('Cocoa farming questions')
    await member.getByRole('button', { name: 'Ask moderator to approve this session' }).tap()
  },
  'tavro-game-access': ({ member }) => tap(member, [{ action: 'games' }]),
  'tavro-game-chosen': ({ member }) => member.locator('[data-game=whot]').tap(),
  'tavro-media-posted': async ({ member }) => {
    await member.evaluate(() => window.TavroCommunity.composeUpdate())
    await member.getByRole('textbox', { name: 'Details' }).fill('Market day')
    await member.locator('#post-media').setInputFiles('tests/journeys/files/portrait.jpg')
    await member.getByRole('button', { name: 'Publish post' }).tap()
  },
  'tavro-dj-changed': async ({ town, moderator, neighbour }) => {
    await town.sql(`insert into tav_dj_shows (title, host_id) values ('Evening songs', $1)`, [neighbour.id])
    await moderator.evaluate(() => window.TavroDJs!.open())
    await moderator.getByRole('button', { name: 'Approve show' }).tap()
  },
}

test('others hear what has changed by window events', async ({ town, memberPage }) => {
  const [member, moderator] = await Promise.all(
    [{}, { owner: true }].map(async (person) => {
      const page = await memberPage(await town.member(person))
      await page.addInitScript((names) => {
        const heard: string[] = []
        for (const name of names) addEventListener(name, () => heard.push(name))
        Object.assign(window, { heard })
      }, Object.keys(SENT))
      await page.goto('/')
      await expect(page.getByRole('heading', { name: 'Latest posts' })).toBeVisible()
      return page
    }),
  )
  const scene = { town, member: member!, moderator: moderator!, neighbour: await town.member() }
  const heard = async () => {
    const pages = [scene.member, scene.moderator]
    const all = await Promise.all(
      pages.map((page) => page.evaluate(() => Reflect.get(window, 'heard') as string[])),
    )
    return all.flat()
  }
  for (const [name, send] of Object.entries(SENT)) {
    await test.step(name, async () => {
      await send(scene)
      await expect.poll(heard).toContain(name)
    })
  }
})
