/*
 * Drives the review store of a test tab through its actions and checks the fields that come out.
 * Each test opens a tab of its own on freshly started services, calls actions on `tab.state`, and
 * reads `tab.state` again afterwards, since a change shows there at once. The records of a day are
 * looked up by the date under review, so moving the date also moves what a test writes and reads.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { t } from '#app/i18n/i18n.ts'
import { startTestServices } from '#local-services/services.testing.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { isSameStoredValue } from '#packages/core/records/isSameStoredValue.ts'
import { DEFAULT_REVIEW_PREFERENCES } from '#packages/core/review/records/ReviewPreferences.ts'
import { ReviewTab } from '#state/review/review.testing.ts'
import { altered } from '#state/workspace/workspace.testing.ts'

async function openReview() {
  const service = await startTestServices()
  const tab = await ReviewTab.open(service, await service.register())
  // Looks up the date at the time of the call, so a test that has moved to another day gets that
  // day's records.
  const dayOf = () => {
    const { workflowByDate, notesByDate, reviewDate } = tab.state
    return { workflow: workflowByDate[reviewDate]!, notes: notesByDate[reviewDate]! }
  }
  return { tab, dayOf }
}

/**
 * The symbol doubles as the name, and `more` comes last, so it can replace either of them or the
 * market.
 */
const item = (symbol: string, more: object = {}) => ({ symbol, name: symbol, market: 'SH', ...more })

test('the window opens on today, and opening it again only shows it', async () => {
  const { tab, dayOf } = await openReview()
  tab.state.updatePreferences({ defaultTimeframe: '1h' })
  tab.state.setReviewDate('2026-03-02')
  tab.state.open('news')
  // The first opening leaves the date chosen beforehand. Minimizing below is different: the window
  // keeps its date and changes only its step.
  expect(tab.state.reviewDate).not.toBe('2026-03-02')
  // The workflow of a newly opened day takes its timeframe from the preferences, which is why they
  // are set before `open`.
  expect(dayOf().workflow.watchResonanceTimeframe).toBe('1h')
  tab.state.setReviewDate('2026-03-02')
  tab.state.minimize()
  tab.state.open('sector')
  expect(tab.state).toMatchObject({ reviewDate: '2026-03-02', isMinimized: false, activeStep: 'sector' })
})

test('a review that was put away comes back with the day that is the present one by then', async () => {
  const { tab } = await openReview()
  const evening = Date.parse('2026-12-16T19:30:00+08:00')
  // Registered before the clock is touched, so the real one returns even when an assertion fails.
  onTestFinished(() => void vi.useRealTimers())
  const openAt = (timeMs: number) => (vi.setSystemTime(timeMs), tab.state.open(), tab.state.reviewDate)
  expect(openAt(evening)).toBe('2026-12-16')
  tab.state.minimize()
  // The date was the present one when the window was put away, so it moves on to the 17th.
  expect(openAt(evening + DAY_MS)).toBe('2026-12-17')
  // On the 17th, the 16th is a past day chosen by hand. That choice outlasts the next opening,
  // though the clock then stands on the 18th.
  tab.state.setReviewDate('2026-12-16')
  tab.state.minimize()
  expect(openAt(evening + 2 * DAY_MS)).toBe('2026-12-16')
})

test('lines are removed by what they begin with, as a whole word', async () => {
  const { tab, dayOf } = await openReview()
  tab.state.updateNote('plan', 'a\n\n09:30\n\n09:30 buy\n09:30:15 sell')
  tab.state.removeNoteLinesByPrefix('plan', ' 09:30 ')
  // Taking out the two 09:30 lines leaves three line breaks in a row, which shrink to two. The
  // line of 09:30:15 stays, because no blank follows the prefix.
  expect(dayOf().notes.plan).toBe('a\n\n09:30:15 sell')
  tab.state.appendNote('plan', 'b')
  expect(dayOf().notes.plan).toBe('a\n\n09:30:15 sell\nb')
})

test('a plan has one item for each instrument, however its symbol is written', async () => {
  const { tab, dayOf } = await openReview()
  tab.state.upsertBattlePlanItem('600519', { stance: 'core', condition: 'above 10', reason: 'x' })
  // The blank reason clears the one given before, while the stance and the condition, absent from
  // this patch, are kept. The item also keeps its first spelling of the symbol.
  tab.state.upsertBattlePlanItem('600519.SH', { reason: ' ', name: 'Share' })
  tab.state.upsertBattlePlanItem(' ', {})
  expect(dayOf().workflow.battlePlanItems).toEqual([
    expect.objectContaining({ symbol: '600519', name: 'Share', stance: 'core', condition: 'above 10' }),
  ])
  expect(dayOf().workflow.battlePlanItems[0]).not.toHaveProperty('reason')
})

test('watch items are carried over in their order, but for those that were removed', async () => {
  const { tab, dayOf } = await openReview()
  const today = tab.state.reviewDate
  tab.state.setReviewDate('2026-03-02')
  const why = { source: 'dragon', sourceLabel: 'List', note: 'Above 10' }
  // Each new item goes in front, so this list reads GONE, A, B, C.
  tab.state.upsertWatchItems([item('C'), item('B'), item('A', why), item('GONE')])
  tab.state.removeWatchItem('GONE')
  tab.state.setReviewDate(today)
  tab.state.upsertWatchItem(item('B'))
  tab.state.removeWatchItem('B')
  // Today's list holds only the removed B. C and then A are put in front of it, and B stays
  // removed although the earlier day has it active.
  tab.state.carryWatchItemsFromDate('2026-03-02')
  const { watchItems, watchCarryFromDate } = dayOf().workflow
  expect(watchItems.map(({ symbol, status }) => `${symbol} ${status}`)).toEqual(['A active', 'C active', 'B removed'])
  expect(watchCarryFromDate).toBe('2026-03-02')
  expect(watchItems[0]).toMatchObject({ ...why, carriedFromDate: '2026-03-02' })
  // C came without a label and gets the one for carried items, whereas A above keeps its own.
  expect(watchItems[1]!.sourceLabel).toBe(t('residualUi.review.carriedFromYesterday'))
})

test('a saved set of rules is replaced by its name, a 21st is refused, and a reset of the settings keeps all rules', async () => {
  const { tab } = await openReview()
  const ids = Array.from({ length: 20 }, (_, index) => tab.state.saveConvergeRuleTemplate(`n${index}`))
  const convergeRules = altered(DEFAULT_REVIEW_PREFERENCES.convergeRules)
  tab.state.updatePreferences({ convergeRules, convergeTarget: 5, resonanceDirection: 'short' })
  tab.state.updatePreferences({ candidateLimit: 40, defaultTimeframe: '1h', carryWatchItems: false })
  // With 20 sets saved the list is full, yet the trimmed name matches n3, so that set is
  // overwritten and keeps its id.
  expect(tab.state.saveConvergeRuleTemplate(' n3 ')).toBe(ids[3])
  expect([tab.state.saveConvergeRuleTemplate('new'), tab.state.saveConvergeRuleTemplate(' ')]).toEqual([null, null])
  const { convergeRules: chosen, convergeRuleTemplates } = tab.state.preferences
  // Were the altered rules equal to the defaults, the checks on n3 and on the reset would prove
  // nothing.
  expect(chosen).not.toEqual(DEFAULT_REVIEW_PREFERENCES.convergeRules)
  expect(convergeRuleTemplates.filter(({ rules }) => isSameStoredValue(rules, chosen))).toMatchObject([{ name: 'n3' }])
  tab.state.resetPreferences()
  const rules = { convergeRules: chosen, convergeRuleTemplates, convergeTarget: 5, resonanceDirection: 'short' }
  expect(tab.state.preferences).toEqual({ ...DEFAULT_REVIEW_PREFERENCES, ...rules })
})

test('money moves by entries, and nothing is no entry', async () => {
  const { tab } = await openReview()
  // Only the first amount makes an entry: it keeps its minus sign and counts as a withdrawal.
  for (const amount of [-5000, 0, NaN]) tab.state.addCapital(amount)
  expect(tab.state.capitalLedger).toMatchObject([{ type: 'withdraw', amount: -5000 }])
})
