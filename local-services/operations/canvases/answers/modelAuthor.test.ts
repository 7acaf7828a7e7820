/*
 * Runs whole canvases against a scripted model and checks what reaches the user. Each test picks
 * the same three stocks through `start`, adds a prompt block from `asking`, and lets the model
 * reply with fixed text. Together they cover sourced figures, filtering, failing replies and the
 * consent that a model on another machine needs.
 */
import { expect, test } from 'vitest'
import { TestCanvases } from '#local-services/operations/canvases/canvases.testing.ts'
import { newBlock, withPicked, type CanvasBlock } from '#packages/core/canvas/CanvasBlock.ts'
import { plainTextOf } from './facts.ts'

const asking = (prompt: string, mode = 'answer'): CanvasBlock => ({ ...newBlock([], 'prompt', { mode }), prompt })

/**
 * Without a URL the helper uses its own default for the model; the consent test passes a URL on
 * another host.
 */
async function start(url?: URL) {
  const { model, canvases } = await TestCanvases.startWithModel(url)
  const { market, marketTime } = canvases.services.operations
  const shares = market.catalogueAt(marketTime()).ofClass('cn-stock').slice(20, 23)
  const pick = newBlock(
    [],
    'pick',
    withPicked(shares.map(({ instrumentId, displaySymbol: code, names }) => ({ instrumentId, code, name: names.zh }))),
  )
  return { model, canvases, pick, symbols: shares.map(({ displaySymbol }) => displaySymbol) }
}

test('a model’s figures get their sources, and what nothing holds is named', async () => {
  const { model, canvases, pick, symbols } = await start()
  const { market, marketTime } = canvases.services.operations
  const share = market.catalogueAt(marketTime()).findBySymbol(symbols[0]!)!
  // The reply repeats this price, which the table of stocks also shows to the model, so it can be
  // traced to a source. The 4321.5 stands in no data.
  const { last } = market.quote(share, marketTime())
  model.follow({
    text: `**It closed at ${last}.**\n\nIts fair value is 4321.5 <script>alert(1)</script> {0}.\n\n| Stock | Close |\n|---|---|\n| Kweichow | ${last} |`,
  })
  const canvas = await canvases.make([pick, asking('What is it worth?')])
  const { answers, headline } = await canvases.run(canvas)
  const [answer] = answers
  expect(headline).toBe(`It closed at ${last}.`)
  expect(answer!.headline!.facts).toMatchObject([
    { value: last, source: expect.stringMatching(/Last price · Daily bars · 2026-03-06/) as string },
  ])
  // The tags are gone but the words between them stay. The model's own `{0}` comes out as plain
  // words, so it was not taken for a placeholder of a fact.
  expect(answer!.paragraphs.map(plainTextOf)).toEqual([
    `It closed at ${last}.`,
    'Its fair value is 4321.5 alert(1) {0}.',
  ])
  expect(answer!.table!.rows[0]!.cells[1]!.facts).toHaveLength(1)
  // An unfounded figure stays in the paragraph and is named in a note besides.
  expect(answer).toMatchObject({ by: 'member', notes: ['No data was read for: 4321.5'] })
  expect(JSON.stringify(model.asked[0]!.body.messages)).toContain(symbols[2])
})

test('a model that filters can only keep what has entered', async () => {
  const { model, canvases, pick, symbols } = await start()
  // Four entries leave two stocks: one symbol is named twice, one never entered, and one lacks its
  // exchange but is still recognised by its code.
  const choice = [
    { symbol: symbols[1], reason: 'Cheap' },
    { symbol: '600519.SH', reason: 'Never entered' },
    { symbol: symbols[1], reason: 'Twice' },
    { symbol: symbols[2]!.split('.')[0], reason: 'Without its exchange' },
  ]
  // The words before the list check that the JSON is found inside a sentence.
  model.follow({ text: `Here you are: ${JSON.stringify(choice)}` })
  const canvas = await canvases.make([pick, asking('Only the cheap ones', 'filter')])
  const { answers, steps, list } = await canvases.run(canvas)
  // Step 0 is the pick, so step 1 is the prompt: three stocks enter and two leave.
  expect(steps[1]).toMatchObject({ in: 3, out: 2 })
  expect(answers[0]).toMatchObject({ kept: 2, removed: 1, picks: [{ symbol: symbols[1] }, { symbol: symbols[2] }] })
  expect(list!.items.map(({ symbol }) => symbol)).toEqual([symbols[1], symbols[2]])
})

// Covers an empty reply, a reply to a filter without any list, and a connection that ends before
// the reply does.
test.each([
  { name: 'writes nothing', reply: { text: '' }, mode: 'answer' },
  { name: 'chooses in prose', reply: { text: 'All of them are fine.' }, mode: 'filter' },
  { name: 'breaks off', reply: (response: { destroy: () => void }) => response.destroy(), mode: 'answer' },
])('a model that $name fails its step with a reason, and the stocks stay', async ({ reply, mode }) => {
  const { model, canvases, pick } = await start()
  model.follow(reply)
  const canvas = await canvases.make([pick, asking('Well?', mode)])
  const run = await canvases.run(canvas)
  // The failed step removes nothing, so the closing list still holds all three picked stocks.
  expect({ status: run.status, step: run.steps[1]!.status, found: run.list!.total }).toEqual({
    status: 'failed',
    step: 'failed',
    found: 3,
  })
  expect(run.failure!.message).toBe(run.steps[1]!.note)
})

test('nothing goes to a model on another machine before the user agrees', async () => {
  const { canvases, pick } = await start(new URL('http://192.0.2.1/v1'))
  const canvas = await canvases.make([pick, asking('Well?')])
  const { status, answers } = await canvases.run(canvas)
  // Missing consent is no failure: the built-in rules answer, the run ends as done, and the note
  // about consent comes last.
  expect(status).toBe('done')
  expect(answers[0]!.notes.at(-1)).toMatch(/you have not agreed/)
})
