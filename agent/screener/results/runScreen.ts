// Runs of a screen, and what their failures mean at its chips.
import type { ScreenChip } from '#agent/screener/screenChips.ts'
import { describeAgentError, readAgentErrorIssues } from '#agent/service/agentErrors.ts'
import { chartAgentApi } from '#agent/service/chartAgentApi.ts'
import { getLocale, t } from '#app/i18n/i18n.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import type { ScreenAnswer } from '#packages/core/screen/ScreenAnswer.ts'
import type { LocalScreenRecord } from './localScreenRecords.ts'
import { screenViewFromRun, type ScreenView } from './screenViews.ts'

export const FIRST_PAGE_ROWS = 20
const EXPANSION_ROWS = 100
export const MAX_ROWS = 500

const REASONS = new Map([
  ['industry_unavailable', 'industryUnavailable'],
  ['concept_unavailable', 'conceptUnavailable'],
  ['auction_unavailable', 'auctionUnavailable'],
  ['us_data_warming', 'usDataWarming'],
  ['hk_data_warming', 'hkDataWarming'],
  ['replay_unavailable', 'replayUnavailable'],
])

export function describeScreenError(error: unknown, chips: readonly Pick<ScreenChip, 'id'>[]) {
  const { reason, issues } = readAgentErrorIssues(error)
  const known = REASONS.get(reason)
  if (known) return { text: t(`chartAgentScreen.errors.${known}`), invalid: new Map<string, string>() }
  if (issues.length === 0) {
    const { text } = describeAgentError(error, t('chartAgentScreen.errors.runFailed'), { localMessages: false })
    return { text, invalid: new Map<string, string>() }
  }
  const invalid = new Map<string, string>()
  const others: string[] = []
  for (const { path, message } of issues) {
    // A fault deep inside a group belongs to the chip of the group.
    const chip = chips.findLast(({ id }) => path === id || path.startsWith(`${id}.`))
    if (chip) invalid.set(chip.id, message)
    else others.push(message)
  }
  return { text: [t('chartAgentScreen.errors.invalidSpec'), ...others].join(' '), invalid }
}

interface SharedPage {
  controller: AbortController
  waiting: number
  page: Promise<ScreenAnswer>
}

const sharedPages = new Map<string, SharedPage>()
onStartFresh(() => sharedPages.clear())

/** The first page of a stored screen on its own day. Cards that show the same one share a request. */
export function loadLocalScreenPage(record: LocalScreenRecord, signal: AbortSignal): Promise<ScreenAnswer> {
  const { id, spec, specHash, tradeDate } = record
  const key = [id, specHash, tradeDate, getLocale()].join('|')
  let shared = sharedPages.get(key)
  if (!shared) {
    const controller = new AbortController()
    const request = { ...spec, offset: 0, limit: FIRST_PAGE_ROWS, tradeDate }
    const created: SharedPage = { controller, waiting: 0, page: chartAgentApi.runScreen(request, controller.signal) }
    const forget = () => {
      if (sharedPages.get(key) === created) sharedPages.delete(key)
    }
    created.page.then(forget, forget)
    sharedPages.set(key, (shared = created))
  }
  const own = shared
  own.waiting++
  const leave = () => {
    own.waiting--
    // A card that is mounted anew joins before the next turn of the event loop.
    setTimeout(() => {
      if (own.waiting > 0) return
      own.controller.abort()
      if (sharedPages.get(key) === own) sharedPages.delete(key)
    })
  }
  signal.addEventListener('abort', leave, { once: true })
  return own.page
}

/**
 * Asks for more until all are there. The service keeps a list for a while only, and another tab may have run the same
 * screen since. A page of other figures doesn't continue the rows on screen, so the list then begins anew.
 */
export async function readAllRows(
  first: ScreenView,
  signal: AbortSignal,
  show: (view: ScreenView) => void,
): Promise<void> {
  let view = first
  while (!signal.aborted) {
    const { rows, spec, specHash, tradeDate, figuresAtMs, totalMatched } = view
    const missing = Math.min(totalMatched, MAX_ROWS) - rows.length
    if (missing <= 0) return
    const ask = (offset: number, limit: number) =>
      chartAgentApi.runScreen({ ...spec, offset, limit, tradeDate }, signal)
    let page = await ask(rows.length, Math.min(EXPANSION_ROWS, missing))
    const isSame = page.specHash === specHash && page.tradeDate === tradeDate && page.figuresAtMs === figuresAtMs
    if (!isSame) page = await ask(0, EXPANSION_ROWS)
    if (signal.aborted) return
    view = isSame
      ? { ...view, rows: [...rows, ...page.rows], totalMatched: page.totalMatched }
      : screenViewFromRun(page)
    show(view)
    if (page.rows.length === 0) return
  }
}
