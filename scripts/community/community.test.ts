/*
 * Runs the community store, the gallery's installs and the trending cache against a test service,
 * through a page that is signed in to one of two accounts. Most tests publish straight to the
 * service, act through the stores, and then compare the stores, the toasts or the requests that
 * the page has sent. Held answers fix the order in which replies arrive, and replaced answers
 * stand for a service that refuses or stays silent. The last two tests cover the gallery's hold on
 * closing and the wording of ages.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { answerConfirmation } from '#app/kit/dialog/confirm/confirmDialog.ts'
import { COMMUNITY_ROOT, type CommunityScript } from '#packages/core/wire/community.ts'
import { holdGalleryOpen, mayCloseGallery, openScriptGallery, useGalleryStore } from '#scripts/gallery/galleryStore.ts'
import { installGalleryScript, useInstallingMarker } from '#scripts/gallery/installGalleryScript.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { localizedBuiltinTemplates } from '#scripts/templates/localizeScriptTemplate.ts'
import { useRealService } from '#services/auth/session.testing.ts'
import { noAnswer, refusal, until } from '#services/page.testing.ts'
import { openCloudPage } from '#state/cloud.testing.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { formatCommunityRelativeTime } from './communityLabels.ts'
import { useCommunityStore } from './CommunityStore.ts'
import { fetchTrendingCommunityScripts, useTrendingCache } from './trendingCache.ts'

const INDICATOR = 'indicator("Mine")\nplot(close)'
const STRATEGY = 'strategy("Mine")\nplot(close)'

const world = useRealService()
/**
 * Kept as functions, so that each call reads the present state and not a snapshot from before an
 * action.
 */
const store = useCommunityStore.getState
const scripts = useScriptStore.getState

/**
 * Signs the page in to the first account. `publish` posts as the second one unless told otherwise,
 * so a script is by default somebody else's. It calls the service directly and so adds nothing to
 * `sent`, which lists only the page's own requests under community/scripts.
 */
async function openPage() {
  const [account, other] = [await world.service.register('mobile'), await world.service.register('mobile')]
  const page = await openCloudPage(world.service, account)
  async function publish(fields: object = {}, { token } = other): Promise<string> {
    const body = { title: 'Mine', code: INDICATOR, ...fields }
    return (await world.service.call<CommunityScript>(`${COMMUNITY_ROOT}/my/scripts`, { token, body })).id
  }
  const sent = () => page.routes.filter((route) => route.startsWith('community/scripts'))
  return { page, account, other, publish, sent }
}

test("a script with a template's title installs its own code, also when the install cannot be counted", async () => {
  const { page, publish, sent } = await openPage()
  const template = localizedBuiltinTemplates.find(({ kind }) => kind === 'indicator')!
  await installGalleryScript(template.id)
  // A built-in template is installed without asking the community service.
  expect(sent()).toEqual([])
  const id = await publish({ title: template.title })
  page.answer(`community/scripts/${id}/install`, noAnswer)
  await installGalleryScript(id)
  // The lost count is reported, yet the script is installed all the same, as the next lines check.
  await until(() => page.toasts.some((toast) => toast.includes('could not count the install')))
  expect(scripts().installedScriptIds).toEqual([`builtin_${template.id}`, `community_${id}`])
  expect(scripts().strategyLibrary.map(({ code }) => code)).toEqual([template.code, INDICATOR])
})

test('a newer version is not called installed while the older copy stays, and installs once that is gone', async () => {
  const { page, other, publish } = await openPage()
  const id = await publish()
  // Nobody waits for an install to be counted. A count that fails says when it has ended, so none outlives this test.
  page.answer(`community/scripts/${id}/install`, noAnswer)
  await installGalleryScript(id)
  const body = { code: `${INDICATOR}\nplot(open)` }
  await world.service.call(`${COMMUNITY_ROOT}/my/scripts/${id}/code`, { method: 'PUT', token: other.token, body })
  // The older copy is still there, so this attempt changes nothing and says so in a toast.
  await installGalleryScript(id)
  await until(() => page.toasts.some((toast) => toast.includes('Another version')))
  expect(scripts().strategyLibrary.map(({ code }) => code)).toEqual([INDICATOR])
  scripts().uninstallScript(`community_${id}`)
  await installGalleryScript(id)
  expect(scripts().strategyLibrary.map(({ code }) => code)).toEqual([body.code])
  // Two, for the first and the last install; the attempt in between was not counted.
  await until(() => page.toasts.filter((toast) => toast.includes('could not count the install')).length === 2)
})

test('closed code is not imported, and neither is a strategy over text that the user keeps', async () => {
  const { page, publish, sent } = await openPage()
  openScriptGallery()
  // This one ends with the toast about closed code, before any question is asked.
  await installGalleryScript(await publish({ code: STRATEGY, sourceVisible: false }))
  // Text that would be lost is what makes the next import ask first.
  scripts().setCurrentCode('unsaved')
  const installing = installGalleryScript(await publish({ code: STRATEGY }))
  await until(() => page.questions.length > 0)
  // Declined: the text stays, the gallery stays open, the marker is gone and no install is
  // counted.
  answerConfirmation(false)
  await installing
  expect({
    code: scripts().currentCode,
    isOpen: useGalleryStore.getState().request !== null,
    marker: useInstallingMarker.getState(),
    counted: sent().filter((route) => route.endsWith('install')),
    toasts: page.toasts,
  }).toEqual({ code: 'unsaved', isOpen: true, marker: null, counted: [], toasts: [expect.stringContaining('closed')] })
})

test('a form that was opened before another device closed the code does not reopen it', async () => {
  const { account, publish } = await openPage()
  const id = await publish({}, account)
  await store().loadMyScripts()
  // The row as it was before the closing, with the source still visible. The list in the store
  // says the same, so `editMyScript` leaves the field out of its request.
  const opened = store().myScripts[0]!
  const closing = { token: account.token, method: 'PUT', body: { sourceVisible: false } }
  await world.service.call(`${COMMUNITY_ROOT}/my/scripts/${id}`, closing)
  await store().editMyScript(id, { ...opened, title: 'Renamed' })
  // Loaded again to see what the service holds, since the edit has also changed the local row.
  await store().loadMyScripts()
  expect(store().myScripts).toMatchObject([{ title: 'Renamed', sourceVisible: false }])
})

test("only the latest detail counts, and a fork's code is that of its own script", async () => {
  const { page, publish } = await openPage()
  const [slow, open] = [await publish({ code: STRATEGY }), await publish()]
  // Holds back the older request until the newer one has filled the store. The late reply must
  // then change nothing.
  const gate = page.holdAnswer(`community/scripts/${slow}`)
  const overtaken = store().loadScriptDetail(slow)
  await store().loadScriptDetail(open)
  gate.release()
  await overtaken
  // The forked script is not the open one, so the open script's fork count has to stay at 0.
  expect(await store().forkScript(slow)).toMatchObject({ code: STRATEGY, kind: 'strategy' })
  expect(store().scriptDetail).toMatchObject({ id: open, forkCount: 0 })
})

test('nothing that one account has loaded or asked for reaches the next', async () => {
  const { page, account, other, publish } = await openPage()
  const id = await publish({ visibility: 'private' }, account)
  await publish()
  await Promise.all([store().loadMyScripts(), fetchTrendingCommunityScripts('indicator')])
  const gate = page.holdAnswer(`community/scripts/${id}`)
  const detail = store().loadScriptDetail(id)
  // The first request must have arrived before the second hold is set on the same route, so that
  // each gate holds its own request.
  await gate.reached
  const installGate = page.holdAnswer(`community/scripts/${id}`)
  const install = installGalleryScript(id)
  await installGate.reached
  await page.signOut()
  await page.signIn(other)
  // Both replies are let go only when the other account is signed in, which is when they could do
  // harm.
  gate.release()
  installGate.release()
  await Promise.all([detail, install])
  // The flag is checked too: the dropped load does not lower it, so emptying the store has to.
  expect(store()).toMatchObject({ myScripts: [], scriptDetail: null, scriptDetailLoading: false })
  expect([useTrendingCache.getState().indicator.scripts, scripts().installedScriptIds]).toEqual([[], []])
})

test('a reply to a comment that was deleted meanwhile is told apart from other failures', async () => {
  const { page, other, publish } = await openPage()
  const id = await publish()
  const path = `${COMMUNITY_ROOT}/scripts/${id}/comments`
  const comment = await world.service.call<{ id: string }>(path, { token: other.token, body: { content: 'First' } })
  // A function, because the same reply is sent twice: once refused by the service, once left
  // without an answer.
  const reply = () => store().postComment(id, 'Reply', comment.id)
  await world.service.call(`${COMMUNITY_ROOT}/comments/${comment.id}`, { method: 'DELETE', token: other.token })
  const toDeleted = await reply()
  page.answer(`community/scripts/${id}/comments`, noAnswer)
  expect({ toDeleted, unanswered: await reply() }).toEqual({ toDeleted: 'deleted', unanswered: false })
})

test('callers share one trending list, whose stars follow a favourite, unless its request failed', async () => {
  const { page, publish, sent } = await openPage()
  const id = await publish()
  // Started together, so the second caller has to join a request that is still running.
  await Promise.all([fetchTrendingCommunityScripts('indicator'), fetchTrendingCommunityScripts('indicator')])
  expect(await store().toggleFavorite(id, true)).toBe(true)
  page.answer(`community/scripts/${id}/favorite`, noAnswer)
  // Null means that the request failed; the star set before must survive in the trending list and
  // among the indicators.
  expect(await store().toggleFavorite(id, false)).toBe(null)
  expect(await fetchTrendingCommunityScripts('indicator')).toContainEqual(
    expect.objectContaining({ id, isFavorited: true }),
  )
  expect(useAppStore.getState().favoriteIndicators).toContain(`catalog:community:${id}`)
  // One trending request for all three fetches, and two for the favourite.
  expect(sent()).toHaveLength(3)
})

test.each([
  { status: 503, outcome: 'unpublished', stored: 'removed' },
  { status: 404, outcome: false, stored: 'active' },
])('a deletion that fails with $status answers $outcome', async ({ status, outcome, stored }) => {
  const { page, account, publish } = await openPage()
  const id = await publish({}, account)
  // Only the deletion's own path is refused. Unpublishing has another path and still works, so a
  // 503 ends as "unpublished", while a 404 never tries it and the script stays active.
  page.answer(`community/my/scripts/${id}`, () => refusal(status, 'REFUSED'))
  expect(await store().deleteMyScript(id)).toBe(outcome)
  await store().loadMyScripts()
  expect(store().myScripts).toMatchObject([{ status: stored }])
})

test('the gallery stays open until the last thing that is being sent has arrived', () => {
  // Each call is a hold of its own, and releasing one must not release the other.
  const [first, second] = [holdGalleryOpen(), holdGalleryOpen()]
  first()
  expect(mayCloseGallery()).toBe(false)
  second()
  expect(mayCloseGallery()).toBe(true)
})

test('an age is told in its largest whole unit, and from a week on as a date', async () => {
  await openPage()
  const nowMs = new Date(2026, 2, 10, 12).getTime()
  const clock = vi.spyOn(Date, 'now').mockReturnValue(nowMs)
  onTestFinished(() => clock.mockRestore())
  // 604,799,999 ms is one short of seven days and gives 6 d; one more gives the date. Negative
  // ages lie in the future: less than a minute ahead is still "Just now", a full minute ahead is a
  // date. The last age leads to time 0, which gives an empty text.
  const agesMs = [59_999, 60_000, 3_600_000, 604_799_999, 604_800_000, -59_999, -60_000, nowMs]
  expect(agesMs.map((ageMs) => formatCommunityRelativeTime(nowMs - ageMs))).toEqual([
    'Just now',
    '1 min ago',
    '1 h ago',
    '6 d ago',
    'Mar 3, 2026',
    'Just now',
    'Mar 10, 2026',
    '',
  ])
})
