/*
 * Mounts finished and running turns in a browser page and checks what a reader sees, copies, rates
 * and exports, while the helpers for progress, streamed text and blocks are called directly.
 * `TURN` with its `EVIDENCE` is the common finished turn, and `showTurn` renders it with a test's
 * changes laid over it. The expected texts are English, so the language is set before each test.
 * Calls to the feedback service, the clipboard and file addresses are replaced by spies, which
 * lets a test hold back a reply or read what was written.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { render, renderHook } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { ActionRunnerContext, type ActionRunning } from '#agent/actions/running/ActionRunnerContext.ts'
import { chartAgentApi } from '#agent/service/chartAgentApi.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import '#app/kit/theme/theme.testing.ts'
import { registerCatalogNames } from '#market-data/instruments/instrumentNames.ts'
import { attachedEntryOf } from '#packages/core/agent/entryChecks.ts'
import { sampleBlock, sampleContext, sampleRequest } from '#packages/core/agent/samples.testing.ts'
import type { TurnFeedback } from '#packages/core/agent/conversations.ts'
import type { AgentStreamEvent } from '#packages/core/agent/AgentStreamEvent.ts'
import type { MarketDataEvidence, Turn } from '#packages/core/agent/Turn.ts'
import type { CatalogInstrument } from '#packages/core/wire/catalogue.ts'
import { getErrorReporter } from '#services/reporting/reporterSlot.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { answerBlocksOf } from './answerBlocks.ts'
import { CompletedTurn, TurnErrorBoundary } from './CompletedTurn.tsx'
import { FoldSection } from '#agent/answers/FoldSection.tsx'
import { LiveTurn } from './LiveTurn.tsx'
import { completeStreamedText } from './streamedText.ts'
import { progressOf } from './toolProgress.ts'
import { copiedAnswer } from './turnTexts.ts'
import { useAnswerBlockActions } from './useAnswerBlockActions.ts'

/**
 * The last bar ends at 16:00 UTC, which is already midnight of 3 May in Beijing. Texts made from
 * it must still say 2024-05-02, so formatting that moment as it stands in Beijing time would be a
 * day late.
 */
const EVIDENCE: MarketDataEvidence = {
  id: 'ref-1',
  source: '/v5/k/bars',
  retrievedAt: '2024-05-03T08:00:00Z',
  instrumentId: 'cn.stock.sse.600519',
  interval: '1d',
  adjustment: 'qfq',
  barCount: 90,
  visibleBarCount: 90,
  // The end of 2 May in Beijing.
  latestBarMs: Date.UTC(2024, 4, 2, 16),
  readiness: 'ready',
  quality: 'complete',
}

/**
 * The close of 1,680.00 among the facts is what the distances are measured from: 1720 is 40 above
 * it, or +2.38%, and 1600.5 is 79.5 below it, or −4.73%. The level at price 0 is there to be left
 * out. With `context` null, the turn is bound to no chart unless a test gives it one.
 */
const TURN: Turn = {
  id: 'turn-1',
  conversationId: 'talk',
  question: 'How does it stand?',
  mode: 'auto',
  status: 'completed',
  context: null,
  contextHash: '',
  createdAt: '2024-05-03T08:00:00Z',
  answer: {
    interpretation: 'It rose **2%** to 1,680.00 [ref-1].',
    facts: [{ label: 'Close', value: '1,680.00', evidenceId: 'ref-1' }],
    unknowns: ['News'],
  },
  evidence: EVIDENCE,
  usage: {},
  answerSections: {
    conclusion: '',
    keyLevels: [
      { price: 1600.5, label: 'Range low', kind: 'other', evidenceIds: ['ref-1'] },
      { price: 1720, label: 'Range high', kind: 'resistance', evidenceIds: ['ref-1'] },
      { price: 0, label: 'Broken', kind: 'other', evidenceIds: [] },
    ],
    basis: [],
    risks: [],
    sources: [],
  },
  toolSteps: [{ name: 'calculate_summary', state: 'succeeded' }],
  followUps: ['And volume?'],
}

const actions = { followUp: vi.fn() }
/**
 * The changes replace whole top-level fields, so a test that alters one part of `answerSections`
 * has to spread the rest of it itself. `last` is true by default, which is what makes the
 * follow-up questions appear.
 */
const showTurn = (changes: Partial<Turn> = {}, last = true) =>
  render(<CompletedTurn turn={{ ...TURN, ...changes }} actions={actions} last={last} />)
/**
 * Reads the direct children of a row as cells. Texts nested within one cell run together without a
 * space, hence `Resistance1720.00` in the expected rows.
 */
const rowsOf = (selector: string) =>
  [...document.querySelectorAll(`${selector} > li`)].map((row) => [...row.children].map((cell) => cell.textContent))

beforeEach(async () => {
  await speak('en')
  // The mock is shared by the whole module. Calls left from an earlier test would break the check
  // that a question was sent exactly once.
  actions.followUp.mockClear()
})

test('an answer shows its levels around the close, its date and its sources', async () => {
  await showTurn()
  // Rows run from the highest price to the lowest, with the close as a row of its own between the
  // levels. The third level of `TURN`, at price 0, has no row.
  expect(rowsOf('.key-levels__rows')).toEqual([
    ['', 'Resistance1720.00', 'Range high', '+2.38%'],
    ['', '1680.00', 'Latest close', ''],
    ['', '1600.50', 'Range low', '−4.73%'],
  ])
  // Nothing of an earlier day could come late.
  await expect.element(page.getByText('As of 2024-05-02 · Market data', { exact: true })).toBeVisible()
  // Choosing a source has to open the fold and also move the focus to that piece of evidence. The
  // focus is polled, since it may move after the click has resolved.
  await page.getByRole('button', { name: 'Source 1' }).click()
  await expect.element(page.getByText('Market data · 90 bars')).toBeVisible()
  await expect.poll(() => document.activeElement?.getAttribute('data-evidence-id')).toBe('ref-1')
})

test('levels within chosen bars say of which day the close is, and which of them nobody has measured', async () => {
  // A chosen range of bars is what makes the row of the close carry its date; without one it reads
  // just `Latest close`, as in the test before.
  const context = sampleContext({ selectedRange: { fromMs: 1, toMs: 2 } })
  const sections = TURN.answerSections!
  // Keeps the first level alone, at 1600.5, and marks it as inferred, so the ladder has one level
  // and the close.
  const keyLevels = sections.keyLevels.map((level) => ({ ...level, sourceType: 'inference' as const })).slice(0, 1)
  await showTurn({ context, answerSections: { ...sections, keyLevels } })
  expect(rowsOf('.key-levels__rows')).toEqual([
    ['', '1680.00', 'Latest close · 2024-05-02', ''],
    ['', '1600.50', 'Range low · inferred', '−4.73%'],
  ])
})

test('a copied answer has its levels with their distances, and its date', async () => {
  const copy = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  // Registered before the first assertion, so the clipboard gets its own method back even when the
  // test fails.
  onTestFinished(() => copy.mockRestore())
  await showTurn()
  await page.getByRole('button', { name: 'Copy answer' }).click()
  // `withoutMarkers` takes the space before `[ref-1]` along with it, so the full stop follows the
  // figure directly, while the bold marks stay. Levels stand under the heading of their group, and
  // the one at price 0 is missing here too. The copied distance has a plain hyphen as its minus,
  // unlike the ladder, which shows `−`.
  expect(copy.mock.calls[0]![0].split('\n')).toEqual([
    'It rose **2%** to 1,680.00.',
    '',
    'Key levels',
    'Resistance',
    '- 1720.00 Range high (+2.38%)',
    'Other',
    '- 1600.50 Range low (-4.73%)',
    '',
    'As of 2024-05-02',
  ])
})

test('each table of a copied answer says what it shows, and has cells for a spreadsheet', () => {
  // The second piece of evidence reaches the turn through `researchResults` and differs from
  // `EVIDENCE` in its id and its interval. That gives the two tables different timeframes to name.
  const hourly = { target: {}, facts: [], evidence: { ...EVIDENCE, id: 'ref-2', interval: '1h' } }
  // Both tables have the same title and the same figures, so the cited evidence alone can tell
  // their copied titles apart. The second line of the fallback text is a markdown separator, which
  // must vanish from the copy.
  const tableOf = (id: string, evidenceId: string) => {
    const sources = [{ evidenceId, label: 'Bars', source: '/v5/k/bars', retrievedAt: EVIDENCE.retrievedAt }]
    return {
      ...sampleBlock(),
      id,
      slot: `[[block:${id}]]`,
      title: 'RSI',
      sources,
      fallbackText: '| K | −1.5 |\n| --- | --- |',
    }
  }
  const answerBlocks = [tableOf('b1', 'ref-1'), tableOf('b2', 'ref-2')]
  const turn = { ...TURN, answerBlocks, researchResults: [hourly] } as unknown as Turn
  // The text is nothing but two markers. `copiedAnswer` puts the title and the fallback text of a
  // block in place of its marker, then turns the cell borders into tabs. `b1` cites daily bars and
  // becomes `RSI · Daily`; `b2` cites hourly ones and becomes `RSI · 1 h`. The slice leaves out
  // what follows the tables, such as the date of the answer.
  const copied = copiedAnswer(turn, '[[block:b1]]\n\n[[block:b2]]', undefined)
  expect(copied.split('\n\n').slice(0, 4)).toEqual(['RSI · Daily', 'K\t−1.5', 'RSI · 1 h', 'K\t−1.5'])
})

test('a copied answer writes its levels as exactly as the ladder does', async () => {
  const context = sampleContext({ instrumentId: EVIDENCE.instrumentId })
  // A whole number shows whether decimals are added: 1700 has to be written as `1700.00`. Here the
  // context names the instrument, which `levelDecimals` receives beside the prices, whereas the
  // plain `TURN` has none to give.
  const keyLevels = [{ price: 1700, label: 'Range high', kind: 'resistance' as const, evidenceIds: [] }]
  const sections = { ...TURN.answerSections!, keyLevels }
  expect(copiedAnswer({ ...TURN, context }, '[[key-levels]]', sections)).toContain('- 1700.00 Range high')
})

test('what was wrong with an answer is sent whole, and stands in the form when that opens again', async () => {
  // The service is made to answer with the feedback it was sent, so the marks shown afterwards
  // follow from what the form submitted.
  const send = vi.spyOn(chartAgentApi, 'feedback').mockImplementation(async (_id, feedback) => ({ feedback }))
  onTestFinished(() => send.mockRestore())
  await showTurn()
  // Names must match exactly, because `Helpful` is also found within `Not helpful`, and `Save`
  // within `Save the report`.
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  // Lists the ratings that are pressed at this moment. It is a function so that it can be polled
  // while a reply is under way.
  const marked = () => {
    const buttons = page.getByRole('group', { name: 'Rate this answer' }).getByRole('button', { pressed: true })
    return buttons.elements().map(({ ariaLabel }) => ariaLabel)
  }
  const incomplete = page.getByRole('checkbox', { name: 'Incomplete' })
  await press('Not helpful')
  await incomplete.click()
  await page.getByRole('textbox', { name: 'Comment' }).fill('No volume')
  await press('Save')
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  // Comparing the whole list of calls also proves that neither opening the form nor ticking a
  // reason has sent anything before `Save`.
  expect(send.mock.calls).toEqual([['turn-1', { rating: 'down', reasons: ['incomplete'], comment: 'No volume' }]])
  expect(marked()).toEqual(['Not helpful'])
  // The same form opens from another button. It must still hold the reason given earlier, now with
  // the report ticked as well.
  await press('Report')
  await expect.element(incomplete).toBeChecked()
  await expect.element(page.getByRole('checkbox', { name: 'Keep as a report' })).toBeChecked()
  await press('Save the report')
  // A report is added to the poor rating and does not replace it, so two buttons are pressed.
  await expect.poll(marked).toEqual(['Not helpful', 'Report'])
  await press('Not helpful')
  await expect.element(page.getByRole('checkbox', { name: 'Keep as a report' })).toBeChecked()
  await press('Cancel')
  // A good rating is sent without a form and clears both the poor rating and the report.
  await press('Helpful')
  await expect.poll(marked).toEqual(['Helpful'])
})

test('a rating is kept, although the panel was closed before the service had it', async () => {
  // The executor of the promise runs at once and puts the real `resolve` in here, so the empty
  // function is gone before the button is clicked. The test then decides when the service replies.
  let answer: (reply: { feedback: TurnFeedback }) => void = () => {}
  const send = vi.spyOn(chartAgentApi, 'feedback').mockReturnValue(new Promise((resolve) => (answer = resolve)))
  onTestFinished(() => send.mockRestore())
  const keepFeedback = vi.fn()
  const { unmount } = await render(
    <ActionRunnerContext value={{ keepFeedback } as unknown as ActionRunning}>
      <CompletedTurn turn={TURN} actions={actions} />
    </ActionRunnerContext>,
  )
  await page.getByRole('button', { name: 'Helpful', exact: true }).click()
  // The order matters: the component has to be gone before the reply comes. A rating held only in
  // its state would be lost, so the reply must reach `keepFeedback` of the surrounding context.
  await unmount()
  answer({ feedback: { rating: 'up' } })
  await expect.poll(() => keepFeedback.mock.calls).toEqual([[TURN, { rating: 'up' }]])
})

test('figures of the day say whether they came in time', async () => {
  // The turn is now asked on 2 May, the day of its last bar, and so its figures count as live. The
  // unchanged `TURN` is asked on 3 May and shows no such word.
  await showTurn({ createdAt: '2024-05-02T08:00:00Z' })
  await expect.element(page.getByText('As of 2024-05-02 · Market data · Live')).toBeVisible()
})

// The levels rest on evidence about one instrument. They may be drawn only while the chart shows
// that same one, since prices of another would be meaningless there.
test.each([
  { name: 'its own', instrumentId: EVIDENCE.instrumentId, buttons: 1 },
  { name: 'another', instrumentId: 'cn.stock.szse.000001', buttons: 0 },
])("levels of the chart's instrument can be drawn there: $name", async ({ instrumentId, buttons }) => {
  const levels = { marksOf: () => undefined, mark: vi.fn(), unmark: vi.fn() }
  const context = { ...sampleContext(), instrumentId }
  await render(
    <ActionRunnerContext value={{ levels } as unknown as ActionRunning}>
      <CompletedTurn turn={{ ...TURN, context }} actions={actions} />
    </ActionRunnerContext>,
  )
  // Makes sure that the levels are on the page before buttons are counted. Otherwise a count of 0
  // would also pass for an answer that shows no levels.
  await expect.element(page.getByText('Key levels')).toBeVisible()
  expect(page.getByRole('button', { name: 'Mark on chart' }).elements()).toHaveLength(buttons)
})

test('a question from another screen says what it is about, before and after it is answered', async () => {
  const data = { kind: 'market_row', instrumentId: 'cn.stock.sse.600519', dataDate: '20240502' } as const
  // The running turn gets this whole entry through its request, while the finished turn gets what
  // `attachedEntryOf` makes of its data. Both must lead to the same line, with `20240502` written
  // as `2024-05-02`.
  const entry = { scene: 'rankings.row', intent: 'custom', dispatch: 'fill', data } as const
  const about = 'Attached: Ranking row · 600519 · 2024-05-02'
  const live = { live: null, pending: true, unresolved: false, answered: false, answerText: '' }
  await render(<LiveTurn {...live} request={sampleRequest({ entry })} />)
  await expect.element(page.getByText(about)).toBeVisible()
  await showTurn({ entry: attachedEntryOf(data) })
  // The running turn is still mounted beside the finished one, so the second match is the finished
  // turn's.
  await expect.poll(() => page.getByText(about).elements().length).toBe(2)
})

test('a question and its answer name the instrument of their chart as soon as its name is known', async () => {
  const context = { ...sampleContext(), instrumentId: 'cn.stock.szse.000183' }
  const live = { live: null, pending: true, unresolved: false, answered: false, answerText: '' }
  await render(<LiveTurn {...live} request={sampleRequest({ context })} />)
  await showTurn({ context, mode: 'mark_key_levels' })
  // Counts the buttons in both turns at once: 2 means that the running and the finished one agree
  // on the name.
  const shown = (name: string) => page.getByRole('button', { name: `${name} Daily` }).elements().length
  // Until a name is known, the label falls back to a symbol derived from the id:
  // `cn.stock.szse.000183` gives `000183.SZ`.
  expect(shown('000183.SZ')).toBe(2)
  const names = {
    instrumentId: context.instrumentId,
    displaySymbol: '000183.SZ',
    localizedNames: { en: 'Harbor Steel' },
  }
  // Neither turn is rendered again by the test. The names have to change in the mounted views by
  // themselves once the catalogue has delivered them.
  registerCatalogNames(names as unknown as CatalogInstrument)
  await expect.poll(() => shown('Harbor Steel')).toBe(2)
})

test('an answer names the language model that has written it', async () => {
  // `TURN` has an empty `usage`, so the name can come from nowhere but this change.
  await showTurn({ usage: { model: 'Oracle' } })
  await expect.element(page.getByTitle('Oracle answers')).toBeVisible()
})

test('only the newest answer offers questions to go on with', async () => {
  const { rerender } = await showTurn()
  await page.getByRole('button', { name: 'And volume?' }).click()
  expect(actions.followUp).toHaveBeenCalledExactlyOnceWith('And volume?')
  // Rendered directly rather than through `showTurn`, whose default would make the turn the last
  // one again. Without `last`, the question that was just clickable has to disappear.
  await rerender(<CompletedTurn turn={TURN} actions={actions} />)
  expect(page.getByRole('button', { name: 'And volume?' }).query()).toBeNull()
})

test('an unclear name leads to a clear question', async () => {
  const candidates = [{ instrumentId: 'a', name: 'Ping An', symbol: '000001.SZ' }]
  await showTurn({ targetClarifications: [{ query: '000001', state: 'ambiguous', candidates }] })
  await page.getByRole('button', { name: 'Ping An 000001.SZ' }).click()
  // The second argument tells a clarification apart from an ordinary follow-up, which passes the
  // question alone.
  expect(actions.followUp).toHaveBeenCalledWith('How does Ping An (000001.SZ) stand?', 'clarification')
})

test.each([
  { text: 'Half', says: 'Stopped before it was finished' },
  { text: '', says: 'Stopped' },
])('a stopped answer says so once: "$text"', async ({ text, says }) => {
  // The stop is also listed among the unknowns. Only one note may appear in spite of that, worded
  // by whether any text had arrived.
  const answer = { interpretation: text, facts: [], unknowns: ['The answer was stopped'] }
  await showTurn({ stopped: true, status: 'cancelled', answer, answerSections: undefined })
  expect([...document.querySelectorAll('.turn__note')].map((note) => note.textContent)).toEqual([says])
})

test('a broken answer leaves the others', async () => {
  const report = vi.spyOn(getErrorReporter(), 'captureException')
  // React logs an error that a boundary catches, and this keeps the expected one out of the test
  // output.
  const logged = vi.spyOn(console, 'error').mockReturnValue()
  // Without `answer` the component throws while it renders, which is the kind of failure that an
  // error boundary catches.
  const broken = { ...TURN, answer: undefined } as unknown as Turn
  await render(
    <>
      <TurnErrorBoundary turnId="broken">
        <CompletedTurn turn={broken} actions={actions} />
      </TurnErrorBoundary>
      <TurnErrorBoundary turnId="whole">
        <CompletedTurn turn={TURN} actions={actions} />
      </TurnErrorBoundary>
    </>,
  )
  await expect.element(page.getByText('This answer could not be shown.')).toBeVisible()
  await expect.element(page.getByText('How does it stand?')).toBeVisible()
  // Exactly one report, with the id of the broken turn, shows that the boundary of the whole turn
  // was not touched.
  expect(report).toHaveBeenCalledExactlyOnceWith(
    expect.any(Error),
    expect.objectContaining({ source: 'chart_agent_turn_render', turnId: 'broken' }),
  )
  logged.mockRestore()
})

const started = (sequence: number): AgentStreamEvent => ({
  sequence,
  type: 'tool_started',
  toolName: 'calculate_summary',
})

// Two runs of one tool differ only by `sequence`, and a finish does not say which start it belongs
// to. It is given to the later one: after starts 1 and 2 and one finish, the first step is still
// `started` and the second `succeeded`. The summary therefore still names the tool as running. A
// tool without words of its own gets a general text, and no events at all read as writing.
test.each([
  { name: 'the first sign', events: [], summary: 'Writing…', steps: [] },
  {
    name: 'two runs of one tool, of which the later has ended',
    events: [
      started(1),
      started(2),
      { sequence: 3, type: 'tool_finished', toolName: 'calculate_summary', state: 'succeeded' } as const,
    ],
    summary: 'Read the prices…',
    steps: ['started', 'succeeded'],
  },
  {
    name: 'a tool that the page does not know',
    events: [{ ...started(1), toolName: 'other' } as AgentStreamEvent],
    summary: 'Work on it…',
    steps: ['started'],
  },
])('progress while the user waits: $name', ({ events, summary, steps }) => {
  const progress = progressOf({ events, busy: true })!
  expect({ summary: progress.summary, steps: progress.steps.map(({ state }) => state) }).toEqual({ summary, steps })
})

/**
 * A call refused for its arguments is judged by what follows it, unlike a refusal such as
 * `no_bars`.
 */
const MISTAKE = { name: 'a', state: 'rejected', errorCode: 'invalid_arguments' } as const

// A failed turn is `Done in part` if it has steps, as `TURN` has one, and `Failed` if it has none.
// The last two cases differ only in order: a mistake followed by a success of the same tool is not
// counted, so one step remains, but a mistake that comes last leaves the work partial.
test.each<{ changes: Partial<Turn>; summary: string | undefined }>([
  { changes: { toolSteps: [] }, summary: undefined },
  { changes: { status: 'failed' }, summary: 'Done in part' },
  { changes: { status: 'failed', toolSteps: [] }, summary: 'Failed' },
  { changes: { status: 'pending_action' }, summary: 'Waiting for you' },
  { changes: { toolSteps: [{ name: 'a', state: 'rejected', errorCode: 'no_bars' }] }, summary: '1 step' },
  { changes: { toolSteps: [MISTAKE, { name: 'a', state: 'succeeded' }] }, summary: '1 step' },
  { changes: { toolSteps: [{ name: 'a', state: 'succeeded' }, MISTAKE] }, summary: 'Done in part' },
])('the progress of a finished turn reads "$summary"', ({ changes, summary }) => {
  expect(progressOf({ turn: { ...TURN, ...changes } })?.summary).toBe(summary)
})

// An ending that could still turn into something else is held back: a lone `##`, a digit that may
// start a list, an open reference or link. A row of cells is hidden until the next line begins
// with `|-`, because only then is it surely a table. Once that line is there, even a half-written
// row such as `| 1` is shown.
test.each([
  { text: 'So\n##', shows: 'So\n' },
  { text: 'So\n1', shows: 'So\n' },
  { text: 'So [ref-1', shows: 'So ' },
  { text: 'So [site](http://a', shows: 'So ' },
  { text: 'So [ref-1] it', shows: 'So [ref-1] it' },
  { text: 'So\n| a | b |', shows: 'So\n' },
  { text: 'So\n| a | b |\n', shows: 'So\n' },
  { text: 'So\n| a | b |\n|-', shows: 'So\n| a | b |\n|-' },
  { text: '| a |\n|-|\n| 1', shows: '| a |\n|-|\n| 1' },
])('nothing that has half arrived shows: $text', ({ text, shows }) => {
  expect(completeStreamedText(text)).toBe(shows)
})

test('the time is counted until the first word', async () => {
  // Starting five seconds in the past gives the counter something to show at once, and the test
  // need not wait. The pattern leaves out the number, which depends on how fast the page renders.
  const live = { question: 'Why?', startedAt: Date.now() - 5000, events: [], blocks: new Map() }
  const turn = { live, request: null, pending: true, unresolved: false, answered: false }
  const { rerender } = await render(<LiveTurn {...turn} answerText="" />)
  await expect.element(page.getByText(/s so far/)).toBeVisible()
  await rerender(<LiveTurn {...turn} answerText="It rose." />)
  expect(page.getByText(/s so far/).elements()).toEqual([])
})

test('a question whose answer is unknown can be looked for or given up', async () => {
  const [onView, onStopWaiting] = [vi.fn(), vi.fn()]
  const recovery = { recoveryText: 'Looking for the answer', onView, onStopWaiting }
  const live = { live: null, request: null, pending: false, unresolved: true, answered: false, answerText: '' }
  // While the search is still running by itself, a button to start it would be pointless. It is
  // offered only after the time is up, together with the way to give up.
  const { rerender } = await render(<LiveTurn {...live} {...recovery} recoveryPhase="polling" />)
  expect(page.getByRole('button', { name: 'Look for the answer' }).query()).toBeNull()
  await rerender(<LiveTurn {...live} {...recovery} recoveryPhase="timed_out" />)
  await page.getByRole('button', { name: 'Look for the answer' }).click()
  await page.getByRole('button', { name: 'Stop waiting' }).click()
  expect([onView, onStopWaiting].map(({ mock }) => mock.calls.length)).toEqual([1, 1])
})

test('a section with an owner stays as the owner says', async () => {
  const onToggle = vi.fn()
  await render(
    <FoldSection label="More" open={false} onToggle={onToggle}>
      Hidden
    </FoldSection>,
  )
  await page.getByRole('button').click()
  // The click reaches the owner, but `open` remains false, so the body must stay out of the page.
  // A section that also kept a state of its own would open here.
  expect({ toggled: onToggle.mock.calls.length, body: page.getByText('Hidden').query() }).toEqual({
    toggled: 1,
    body: null,
  })
})

test('a faulty block keeps its text, and a seventh block has no place', () => {
  const block = (id: string, more = {}) => ({ id, fallbackText: id, ...more })
  // Besides an id and a text, these blocks lack what a block should have, and they are still kept.
  // `b9` is dropped from the middle and the second `b1` from the end, while `b3` to `b6` behind
  // `b9` stay. Cutting the list after six entries would give a different result.
  const answerBlocks = ['b1', 'b2', 'b9', 'b3', 'b4', 'b5', 'b6', 'b1'].map((id) => block(id)) as never
  expect(answerBlocksOf({ ...TURN, answerBlocks }).map(({ id }) => id)).toEqual(['b1', 'b2', 'b3', 'b4', 'b5', 'b6'])
})

test('a block is exported with its source, and opens no instrument during a replay', async () => {
  const saved: Blob[] = []
  // Catches the file on its way to the download, so its text can be read below. The returned
  // address stays within the page.
  const toAddress = vi.spyOn(URL, 'createObjectURL').mockImplementation((file) => {
    saved.push(file as Blob)
    return '#file'
  })
  onTestFinished(() => toAddress.mockRestore())
  const { result, act } = await renderHook(() => useAnswerBlockActions(TURN, vi.fn(), vi.fn()))
  const sources = [{ evidenceId: 'ref-1', label: 'Quotes', source: 'q', retrievedAt: '', asOf: '10:00' }]
  // Passing a bare block through `answerBlocksOf` fills in the fields that the export needs, and
  // the spread then adds what this test is about.
  result.current.exportCsv!({
    ...answerBlocksOf({ ...TURN, answerBlocks: [{ id: 'b1', fallbackText: '' }] as never })[0]!,
    sources,
    serverNotes: [{ code: 'rows_truncated', rowsShown: 30, rowsTotal: 49 }],
    note: 'Without funds',
  })
  // The notes follow the table in a fixed order: those of the server, the block's own, its
  // sources, its date. The `10:00` of the source wins over the date of the answer, as `blockAsOf`
  // asks the sources first.
  expect(await saved[0]!.text()).toContain('Showing 30 of 49 rows\nWithout funds\nSource: Quotes\nAs of: 10:00')
  // Within `act` the hook renders again before the next line. `result.current` has to be read anew
  // there, because a changed reason yields a new object of actions.
  await act(() => useAppStore.setState({ replayMode: true }))
  expect(result.current.instrumentDisabledReason!('a')).toBe('Symbols cannot change during replay or training')
})
