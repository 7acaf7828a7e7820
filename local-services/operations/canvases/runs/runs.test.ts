/*
 * Drives canvas runs from end to end and checks what enters and leaves each step, the list, the
 * answers and the stored state of a run. Each test starts its own service, makes a canvas from
 * blocks, runs it and compares the result with the market and ledger of that same service, so
 * nothing carries over between tests. Where a run must still be in progress, `startSlowly` holds
 * back the model's replies, and the test has to call `endAll` before waiting for the run to
 * finish.
 */
import type { ServerResponse } from 'node:http'
import { expect, test } from 'vitest'
import { TestCanvases } from '#local-services/operations/canvases/canvases.testing.ts'
import { plainTextOf } from '#local-services/operations/canvases/answers/facts.ts'
import { condition } from '#local-services/operations/canvases/library/presets.ts'
import { newBlock, paramsOfSort, withPicked, type CanvasBlock } from '#packages/core/canvas/CanvasBlock.ts'
import type { ConditionNode } from '#packages/core/canvas/conditions.ts'
import { EMPTY_ROOT } from '#packages/core/canvas/conditionTree.ts'
import { eventually } from '#tools/testing/eventually.ts'
import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { entry } from '#packages/core/review/ledger/ledger.testing.ts'

/**
 * The mode is a parameter of the block while the text is set on the block itself. With 'answer'
 * the prompt ends in an answer; with 'filter' it decides which stocks go on to the next block.
 */
const asking = (prompt: string, mode = 'answer'): CanvasBlock => ({ ...newBlock([], 'prompt', { mode }), prompt })
/**
 * Spreads the shared empty root into a new object, so that no test changes it for the others. A
 * gate is a condition on the market as a whole; null leaves the filter without one.
 */
const filtering = (children: ConditionNode[], gate: CanvasBlock['gate'] = null): CanvasBlock => ({
  ...newBlock([], 'filter'),
  where: { ...EMPTY_ROOT, children },
  gate,
})

test('"my holdings" tells the figures of the ledger, a slide for each question', async () => {
  const canvases = await TestCanvases.start()
  const [canvas] = await canvases.list()
  // Reads the quote from the service's own market at its own time, so the expected figures below
  // follow the sample prices instead of repeating them.
  const quoteOf = (symbol: string) => {
    const { market, marketTime } = canvases.services.operations
    return market.quote(market.catalogueAt(marketTime()).findBySymbol(symbol)!, marketTime())
  }
  const { last, previousClose } = quoteOf('600519.SH')
  // The stop is the near level: last / (last × 0.98) − 1 = 2.04%, the figure in the headline
  // below. A target at twice the price is too far off to compete with it.
  await canvases.hold('600519.SH', [entry('buy 100 @1500 2026-03-02')], {
    stopLoss: last * 0.98,
    targetPrice: last * 2,
  })
  // The same stock in a second account. Both holdings must merge into one of 300 shares at (100 ×
  // 1500 + 200 × 1200) / 300 = 1300 yuan, the average cost used below.
  await canvases.hold('600519.SH', [entry('buy 200 @1200 2026-03-03')], { id: 'second', accountName: 'Second' })
  // No A-share, so it is only counted as left out and the first step lets out 1 stock, not 2.
  await canvases.hold('AAPL', [entry('buy 5 @200 2026-03-02')])

  const run = await canvases.run(canvas!)
  // The first step has nothing before it, hence `in: null`. A prompt that answers reads the one
  // stock but passes none on, hence `out: null`.
  expect(run.steps.map(({ status, in: entered, out }) => ({ status, in: entered, out }))).toEqual([
    { status: 'done', in: null, out: 1 },
    ...Array(3).fill({ status: 'done', in: 1, out: null }),
  ])
  expect(run.steps[0]!.note).toBe('Left out because they are no A-shares: 1')
  expect({ status: run.status, layout: run.layout, date: run.date }).toEqual({
    status: 'done',
    layout: 'composed',
    date: '2026-03-06',
  })
  const [day, , levels] = run.answers
  // The day's profit counts the shares of both accounts, 300 × the move since the previous close.
  const profit = day!.table!.rows[0]!.cells[3]!.facts[0]!
  expect(profit.value).toBeCloseTo(300 * (last - previousClose), 6)
  expect(profit.source).toMatch(/My ledger · 2026-03-06$/)
  // The total is a percentage of the merged average cost of 1300, not the mean of the two
  // accounts' percentages.
  const total = day!.table!.rows[0]!.cells[4]!.facts[0]!
  expect(total.value).toBeCloseTo((100 * (last - 1300)) / 1300, 6)
  expect(plainTextOf(levels!.headline!)).toMatch(/^Lanchuan Spirits is only \+2\.04% from its stop\.$/)
  expect(run.list!.items).toMatchObject([{ symbol: '600519.SH', held: true }])
})

test('the run finds as many stocks as the sample has counted, and explains itself in its list', async () => {
  const canvases = await TestCanvases.start()
  // The second condition compares the price with another field, its 20-day average, so its plain
  // value is null and the right side sits in `rhs`.
  const filter = filtering([
    condition('c1', 'turnoverRate', 'gt', { value: 3 }),
    condition('c2', 'price', 'gt', {
      value: null,
      rhs: { mode: 'field', field: { id: 'ma', args: [20] }, n: null, scale: 1, offset: 0 },
    }),
  ])
  const sort = newBlock([], 'sort', paramsOfSort({ key: { token: 'turnoverRate', order: 'desc' }, keep: 10 }))
  const canvas = await canvases.make([
    newBlock([], 'market'),
    filter,
    sort,
    asking('Which of these would you look at first?'),
  ])
  // The sample gets only the blocks up to the filter and counts at that filter. A run of the whole
  // canvas must reach the same numbers in its step 1.
  const sample = await canvases.sample(canvas, canvas.blocks.slice(0, 2), filter.uid)
  const run = await canvases.run(canvas)
  expect(run.steps[1]).toMatchObject({ in: sample.in, out: sample.out })
  expect(sample.out).toBeGreaterThan(3)
  // Only the group is disabled. Its child c3 carries no such mark itself and must still be
  // reported as disabled.
  const off = { ...EMPTY_ROOT, id: 'g1', disabled: true, children: [condition('c3', 'price', 'gt', { value: 1 })] }
  const later = filtering([condition('c1', 'turnoverRate', 'gt', { value: 3 }), off])
  const statusesAfter = async (...blocks: CanvasBlock[]) =>
    (await canvases.sample(canvas, [...blocks, later], later.uid)).conds.map(({ id, status }) => `${id} ${status}`)
  expect(await statusesAfter(newBlock([], 'market'))).toEqual(['c1 ok', 'g1 disabled', 'c3 disabled'])
  // What a filtering prompt keeps is known only once it runs, so a condition behind it can't be
  // counted beforehand. Being disabled outweighs that: g1 and c3 keep their status.
  expect(await statusesAfter(newBlock([], 'market'), asking('Only good ones', 'filter'))).toEqual([
    'c1 runtime_only',
    'g1 disabled',
    'c3 disabled',
  ])

  const { columns, items } = run.list!
  // Price and change lead the list; the fields of the conditions follow, each once. Price is in a
  // condition too and gets no second column, and the average appears although it is only the right
  // side of a comparison.
  expect(columns.map(({ key }) => key)).toEqual(['price 1d', 'pctChg 1d', 'turnoverRate 1d', 'ma 20 1d'])
  const rates = items.map(({ cells }) => Number(cells['turnoverRate 1d']!.facts[0]!.value))
  // `toSorted` makes a copy; sorting in place would compare the array with itself and always pass.
  expect(rates).toEqual(rates.toSorted((a, b) => b - a))
  // The order is falling, so the last rate is the lowest, and checking it covers them all.
  expect(rates.at(-1)).toBeGreaterThan(3)
  expect(run.answers[0]).toMatchObject({ by: 'member', notes: [expect.stringContaining('language model')] })
})

test('the list shows every column that was asked for, in its own timeframe', async () => {
  const canvases = await TestCanvases.start()
  // With the role 'column' a condition asks for a column to show and needs no value to compare
  // with. A `tf` of null leaves the timeframe at daily, as the label without "Weekly" below
  // confirms.
  const column = (id: string, field: string, tf: '1w' | null = null) => {
    const leaf = condition(id, field, 'gte')
    return { ...leaf, field: { ...leaf.field, tf }, role: 'column' as const }
  }
  const numbers = ['turnover', 'volume', 'pe', 'pb', 'ps'].map((field) => column(field, field))
  const filter = filtering([column('a', 'industry'), column('b', 'rsi', '1w'), column('c', 'rsi'), ...numbers])
  const pick = newBlock([], 'pick', withPicked([{ instrumentId: 'cn.stock.sse.600519', code: '600519', name: '' }]))
  const sort = newBlock([], 'sort', paramsOfSort({ key: { token: 'turnoverRate', order: 'desc' }, keep: 10 }))
  const { list } = await canvases.run(await canvases.make([pick, filter, sort, asking('Why?')]))
  // The first two columns are the price and its change, so those asked for begin at index 2, in
  // the order of the conditions.
  expect(list!.columns.map(({ label }) => label).slice(2, 5)).toEqual(['Industry', 'RSI (14) · Weekly', 'RSI (14)'])
  // 2 leading columns + 3 named above + 5 numbers = 10, which leaves no place for the turnover
  // rate that only the sort uses.
  expect(list!.columns).toHaveLength(10)
  const [, , industry, weekly, daily] = list!.columns.map(({ key }) => plainTextOf(list!.items[0]!.cells[key]!))
  expect(industry).toMatch(/^[A-Z]/)
  // Both columns hold the same field with the same arguments. Equal values would mean that the
  // weekly one was read from daily bars.
  expect(weekly).not.toBe(daily)
})

test('the column of an event tells its day', async () => {
  const canvases = await TestCanvases.start()
  const happened = condition('a', 'limitUpEvent', 'withinPast', { value: 5 })
  // The same condition twice: the first selects the stocks, the second shows the day on which the
  // event happened.
  const filter = filtering([happened, { ...happened, id: 'b', role: 'column' }])
  const { list } = await canvases.run(await canvases.make([newBlock([], 'market'), filter, asking('Why?')]))
  const { key, label } = list!.columns[2]!
  expect(label).toBe('Closed at the limit up · past 5 d')
  const { market, marketTime } = canvases.services.operations
  const days = list!.items.map(({ symbol, cells }) => {
    const date = plainTextOf(cells[key]!)
    // Looks up the very day that the cell names, so a wrong date shows up as a close that differs
    // from that day's upper limit.
    const report = market.day(market.catalogueAt(marketTime()).findBySymbol(symbol)!, dayOfDateKey(date), marketTime())!
    return { date, isAtLimit: report.close === report.limits?.up }
  })
  // Without this, an empty list would pass the next check with nothing tested.
  expect(days.length).toBeGreaterThan(1)
  // Dates in this form compare correctly as strings. The five days back from 2026-03-06 are Monday
  // the 2nd to Friday the 6th.
  expect(days.filter(({ date, isAtLimit }) => !isAtLimit || date < '2026-03-02' || date > '2026-03-06')).toEqual([])
})

test('a share bought after the last complete day has been held for no day yet', async () => {
  const canvases = await TestCanvases.start()
  // Monday after the close, yet before 19:30, when a day becomes readable. The run therefore still
  // reads Friday the 6th, three days before the purchase, and the count must stop at 0 instead of
  // going negative.
  canvases.services.clock.set({ startMs: Date.parse('2026-03-09T15:30:00+08:00'), speed: 0 })
  await canvases.hold('600519.SH', [entry('buy 100 @1500 2026-03-09')])
  const filter = filtering([{ ...condition('a', 'holdingDays', 'gte'), role: 'column' }])
  const blocks = [newBlock([], 'group', { g: 'hold' }), filter, asking('Why?')]
  const { date, list } = await canvases.run(await canvases.make(blocks))
  expect(date).toBe('2026-03-06')
  expect(list!.items[0]!.cells['holdingDays 1d']!.facts[0]!.value).toBe(0)
})

test.each(['answer', 'filter'])(
  'a gate that the market doesn’t pass lets no stock through, and the page says why (%s)',
  async (mode) => {
    const canvases = await TestCanvases.start()
    // Only 293 stocks enter, so 5000 rising ones can't occur. The condition in the filter itself,
    // a price above 0, excludes nothing, which leaves the gate as the sole reason for an empty
    // result.
    const gate = [condition('g1', 'advancers', 'gte', { value: 5000 })]
    const filter = filtering([condition('c1', 'price', 'gt', { value: 0 })], gate)
    const canvas = await canvases.make([newBlock([], 'market'), filter, asking('Why?', mode)])
    const run = await canvases.run(canvas)
    // The filter with the closed gate counts as done, with 0 stocks; the prompt after it is
    // skipped in either mode.
    expect(run.steps.map(({ status, out }) => `${status} ${out}`)).toEqual(['done 293', 'done 0', 'skipped 0'])
    expect(run.headline).toBe('The market does not meet "Rising stocks", so no stock was chosen')
    expect(plainTextOf(run.answers[0]!.paragraphs[0]!)).toBe(run.headline)
  },
)

test('a prompt that filters keeps what it can’t judge, and counts it as such', async () => {
  const canvases = await TestCanvases.start()
  const pick = newBlock([], 'pick', withPicked([{ instrumentId: 'cn.stock.sse.600519', code: '600519', name: '' }]))
  const canvas = await canvases.make([pick, asking('Only those with a good story', 'filter'), asking('Well?')])
  const { steps, answers } = await canvases.run(canvas)
  expect(steps[1]).toMatchObject({ in: 1, out: 1 })
  // No model is started here, so nobody can judge the story. The stock stays, with a null reason
  // to show that it was not judged, and the note quotes the prompt that went unanswered.
  expect(answers[0]).toMatchObject({
    mode: 'filter',
    kept: 1,
    removed: 0,
    picks: [{ symbol: '600519.SH', reason: null }],
  })
  expect(answers[0]!.notes[0]).toContain('Only those with a good story')
})

test('an unfinished block fails its step with what is missing, and what came before it is no result', async () => {
  const canvases = await TestCanvases.start()
  // A sort block made without parameters has no key to sort by.
  const canvas = await canvases.make([newBlock([], 'market'), newBlock([], 'sort'), asking('Why?')])
  const { status, steps, failure, list } = await canvases.run(canvas)
  // The market step did finish, but its stocks must not pass for a result: `list` is null and the
  // prompt is skipped.
  expect({ status, failure, steps: steps.map((step) => step.status), list }).toEqual({
    status: 'failed',
    failure: { message: 'Nothing is chosen to sort by' },
    steps: ['done', 'failed', 'skipped'],
    list: null,
  })
})

test('a list without any stock is said to be empty', async () => {
  const canvases = await TestCanvases.start()
  const canvas = await canvases.make([newBlock([], 'group', { g: 'withHold' }), asking('Why?')])
  expect((await canvases.run(canvas)).headline).toBe('The list has no stocks yet')
})

// The day changes at 19:30 Shanghai time, the minute itself included. On a Sunday the run goes
// back to Friday, and `session` tells why the date isn't the current one.
test.each([
  { name: 'a minute too early', time: '2026-03-06T19:29:00+08:00', date: '2026-03-05', session: 'prevClose' },
  { name: 'on the minute', time: '2026-03-06T19:30:00+08:00', date: '2026-03-06', session: null },
  { name: 'on a Sunday', time: '2026-03-08T12:00:00+08:00', date: '2026-03-06', session: 'closedDay' },
])('$name, a run reads $date', async ({ time, date, session }) => {
  const canvases = await TestCanvases.start()
  canvases.services.clock.set({ startMs: Date.parse(time), speed: 0 })
  const canvas = await canvases.make([newBlock([], 'group')])
  expect(await canvases.start(canvas)).toMatchObject({ date, session })
})

/** Its runs last until the test lets the model end. */
async function startSlowly() {
  const { model, canvases } = await TestCanvases.startWithModel()
  // Keeps each response open instead of answering, so the step that asked the model goes on
  // waiting.
  const replies: ServerResponse[] = []
  model.follow((response) => void replies.push(response))
  // The request may reach the model only after the start of the run has returned. This retries
  // until at least one reply was there to end; ending none would leave the run waiting.
  const endAll = () => eventually(() => expect(replies.map((response) => response.end())).not.toEqual([]))
  return { canvases, model, endAll }
}

test('a canvas has one run at a time, of the version that is stored', async () => {
  const { canvases, endAll } = await startSlowly()
  const canvas = await canvases.make([newBlock([], 'market'), asking('Why?')])
  const path = `/${canvas.id}:run`
  const { version } = canvas
  // A version other than the stored one is refused before any run begins, so the start below still
  // finds the canvas free.
  expect(await canvases.outcome(path, 'POST', { requestId: 'x', version: version + 1 })).toBe(
    '409 REVIEW_WORKFLOW_CONFLICT',
  )
  const { id } = await canvases.start(canvas, 'one')
  // Repeating a request id gives back the run it began instead of a conflict, so a client can
  // safely send a start again.
  expect((await canvases.start(canvas, 'one')).id).toBe(id)
  // Asks the service directly because the body matters here: the error must name the run that is
  // in the way.
  const second = await canvases.services.ask(`/api/v1/review/canvases${path}`, {
    token: canvases.token,
    body: { requestId: 'two', version },
  })
  expect(await second.json()).toMatchObject({
    error: { code: 'REVIEW_WORKFLOW_RUN_IN_PROGRESS', details: { runId: id } },
  })
  // A canvas can't be deleted under its own run. The same call succeeds once the run has finished,
  // and takes the stored runs with it.
  expect(await canvases.outcome(`/${canvas.id}`, 'DELETE')).toBe('409 REVIEW_WORKFLOW_RUN_IN_PROGRESS')
  await endAll()
  await canvases.finished(canvas.id, id)
  expect(await canvases.outcome(`/${canvas.id}`, 'DELETE')).toBe('ok')
  expect(await canvases.outcome(`/${canvas.id}/runs/${id}`, 'GET')).toBe('404 REVIEW_WORKFLOW_NOT_FOUND')
})

test('a run that ended with the service has failed and says so, and another can begin', async () => {
  const { canvases, model } = await startSlowly()
  const canvas = await canvases.make([newBlock([], 'market'), asking('Why?')])
  const { id } = await canvases.start(canvas)
  // The model's reply is still open, so the restart cuts the run off halfway. Nothing will ever
  // finish it, and it must be read as failed rather than as running.
  await canvases.services.restart()
  const run = await canvases.call(`/${canvas.id}/runs/${id}`, 'GET')
  expect(run).toMatchObject({
    status: 'failed',
    failure: { message: expect.stringContaining('service ended') as string },
  })
  expect((await canvases.list()).find((other) => other.id === canvas.id)!.lastRun).toMatchObject({
    id,
    status: 'failed',
  })
  // Replaces the handler that holds replies back; with it in place the next run would wait for an
  // ending that this test never gives.
  model.follow({ text: 'Fine.' })
  expect((await canvases.run(canvas)).status).toBe('done')
})

test('the newest 20 runs are kept', async () => {
  const canvases = await TestCanvases.start()
  const canvas = await canvases.make([newBlock([], 'group'), asking('Why?')])
  const ids: string[] = []
  // One after the other, since a canvas takes one run at a time and the order of the ids has to be
  // the order of the runs.
  for (let count = 0; count < 21; count++) ids.push((await canvases.run(canvas)).id)
  const kept = await canvases.call<{ id: string }[]>(`/${canvas.id}/runs`, 'GET')
  // Newest first. Of 21 runs, the reversed ids without the last remain, so `ids[0]` is the one
  // dropped.
  expect(kept.map(({ id }) => id)).toEqual(ids.toReversed().slice(0, 20))
  expect(await canvases.outcome(`/${canvas.id}/runs/${ids[0]}`, 'GET')).toBe('404 REVIEW_WORKFLOW_NOT_FOUND')
})
