/*
 * Fills a service with the community that the gallery's tests look at, through the same routes
 * that the app calls. Four accounts act in turn: the user, through call, and three others whom
 * meet provides. Scripts come first, since installs, stars, comments and viewers all need their
 * ids. The clock is moved on between groups of calls, so that what belongs to different groups
 * carries different days.
 */
import { TWO_AVERAGES } from '#e2e/scripts/studioJourney.ts'
import type { Call, Furnish } from '#e2e/workbench/openAccustomed.ts'
import { COMMUNITY_ROOT } from '#packages/core/wire/community.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import type { ScriptSyncItem } from '#packages/core/wire/scriptSync.ts'

const CODES = {
  indicator: '//@version=5\nindicator("Midline")\nlength = input.int(20)\nplot(ta.sma(hl2, length))',
  strategy: TWO_AVERAGES,
}
const MORE_THAN_A_PAGE = 21

/**
 * The kind only picks the code and is not sent on. Other fields go into the body last, so they can
 * replace the title, description or code.
 */
interface Published {
  kind?: keyof typeof CODES
  [field: string]: unknown
}

/**
 * Two authors whose scripts fill more than a page, some of them private or closed, with comments, installations and stars
 * that all differ; and the user's own scripts, in every state in which the gallery can show one.
 */
export const furnishCommunity: Furnish = async ({ stage, user, call, meet }) => {
  const [ada, bob, cleo] = [await meet('ada'), await meet('bob'), await meet('cleo')]
  // The order decides who marks a script: a count of 1 means cleo, 2 adds bob, 3 ada, and 4 the
  // user as well.
  const readers = [call, ada, bob, cleo]
  const publish = async (author: Call, title: string, { kind = 'indicator', ...fields }: Published = {}) => {
    const body = { title, description: `What ${title} shows.`, code: CODES[kind], ...fields }
    return (await author<{ id: string }>(`${COMMUNITY_ROOT}/my/scripts`, body)).id
  }
  /** As many of the readers, from the last one on. */
  const mark = async (script: string, action: 'install' | 'fork' | 'favorite', count: number) => {
    // The count must be from 1 to 4. A 0 would take everyone, as slice(-0) starts at the
    // beginning.
    for (const reader of readers.slice(-count)) await reader(`${COMMUNITY_ROOT}/scripts/${script}/${action}`, {})
  }
  const comment = async (author: Call, script: string, content: string, parentId?: string) =>
    (await author<{ id: string }>(`${COMMUNITY_ROOT}/scripts/${script}/comments`, { content, parentId })).id
  // The added line break makes the code differ from the published one.
  const update = (author: Call, script: string, changelog: string) =>
    author(`${COMMUNITY_ROOT}/my/scripts/${script}/code`, { code: `${CODES.indicator}\n`, changelog }, 'PUT')
  // Reads day, which is declared below, so it must not be called before that line has run. Each
  // call adds 24 hours in milliseconds.
  const nextDay = () => stage.setTime((day += 86_400_000))
  let day = Date.parse('2026-03-02T11:00:00+08:00')

  const contact = { authorContact: 'ada@kestrune.example', tags: ['Trend', 'Smooth'], license: 'attribution' }
  const midline = await publish(ada, 'Midline', contact)
  const averages = await publish(bob, 'Averages', { kind: 'strategy', license: 'free-use' })
  const closed = await publish(bob, 'Closed band', { sourceVisible: false, license: 'study-only' })
  const studies: string[] = []
  // Runs from 1 to 20. With the five others not marked private that makes 25, or 24 once 'My old
  // one' is withdrawn.
  for (let number = 1; number < MORE_THAN_A_PAGE; number++) studies.push(await publish(cleo, `Study ${number}`))
  const own = await publish(call, 'My momentum', { tags: ['Fast'], authorContact: 'Ask below' })
  const hidden = await publish(call, 'My pairs', { kind: 'strategy', visibility: 'private', license: 'free-use' })
  const withdrawn = await publish(call, 'My old one', { sourceVisible: false })
  const [alpha, beta, gamma]: ScriptSyncItem[] = [
    { localId: 'a', title: 'Alpha', code: CODES.strategy, kind: 'strategy', favorited: true },
    { localId: 'b', title: 'Beta', code: CODES.indicator, kind: 'indicator', publishedId: own },
    { localId: 'c', title: 'Gamma', code: 'plot(close)', kind: 'indicator', description: 'Closes', tags: ['Plain'] },
  ]
  // The three own scripts are saved on different days: Beta first, then Gamma, then Alpha.
  const save = (script: ScriptSyncItem | undefined) => call(ROUTES.scriptsSync, { scripts: [script] })
  await save(beta)
  await nextDay()

  await mark(midline, 'install', 3)
  await mark(midline, 'fork', 2)
  await mark(midline, 'favorite', 4)
  await mark(averages, 'install', 4)
  await mark(averages, 'favorite', 1)
  await mark(closed, 'favorite', 4)
  // Index 6 is 'Study 7'. With Midline and 'Closed band', which all four have starred, it makes up
  // the user's favorites.
  await call(`${COMMUNITY_ROOT}/scripts/${studies[6]}/favorite`, {})
  await mark(own, 'install', 2)
  await mark(own, 'favorite', 3)
  await update(ada, midline, 'Smoother')
  const question = await comment(bob, midline, 'Does it repaint?')
  await save(gamma)
  await nextDay()
  const answer = await comment(ada, midline, 'It never does.', question)
  for (const thanks of ['Thank you.', 'Good to know.', 'Mine did.']) await comment(cleo, midline, thanks, question)
  const praise = await comment(call, midline, 'It calms my chart.')
  const gone = await comment(cleo, midline, 'Wrong script')
  await comment(bob, midline, 'What was here?', gone)
  // Deleted only after bob has replied to it, which leaves a reply whose parent is gone.
  await cleo(`${COMMUNITY_ROOT}/comments/${gone}`, undefined, 'DELETE')
  for (const reader of [bob, cleo]) await reader(`${COMMUNITY_ROOT}/comments/${praise}/like`, {})
  await bob(`${COMMUNITY_ROOT}/comments/${answer}/like`, {})
  await comment(bob, own, 'Which market?')
  await save(alpha)
  await nextDay()

  await call(`${COMMUNITY_ROOT}/my/scripts/${withdrawn}/unpublish`, {}, 'PUT')
  await update(call, own, 'Quicker')
  // A day passes after each viewer, so the two were added at different times.
  for (const account of ['bob', 'cleo']) {
    await call(`${COMMUNITY_ROOT}/my/scripts/${hidden}/viewers`, { account })
    await nextDay()
  }
  for (const reader of [ada, bob]) await reader(`${COMMUNITY_ROOT}/authors/${user.id}/follow`, {})
  // Both scripts are private and name the user as a viewer, which puts them among those shared
  // with the user.
  for (const [author, title] of [
    [ada, 'For a friend'],
    [bob, 'For the desk'],
  ] as const) {
    const script = await publish(author, title, { visibility: 'private', kind: 'strategy' })
    await author(`${COMMUNITY_ROOT}/my/scripts/${script}/viewers`, { account: user.username })
  }
}
