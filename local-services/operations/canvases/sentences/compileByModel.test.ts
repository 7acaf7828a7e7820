/*
 * Compiles sentences into filter conditions through the service while a scripted model replies.
 * Covers a usable tree, of which only the fitting parts survive, and unusable replies, after which
 * the text itself is read for field names.
 */
import { expect, test } from 'vitest'
import { TestCanvases } from '#local-services/operations/canvases/canvases.testing.ts'
import type { CompiledFilter } from '#packages/core/canvas/ReviewCanvas.ts'

async function start() {
  const { model, canvases } = await TestCanvases.startWithModel()
  const [canvas] = await canvases.list()
  // The text doubles as the request id, so compiling the same text again repeats the same request.
  const compile = (text: string, requestId = text) =>
    canvases.call<CompiledFilter>('/catalog:compile', 'POST', { requestId, text, canvasId: canvas!.id, blockUid: 'x' })
  return { model, compile }
}

test('a model’s tree passes the same check, and what fits no field is told in the user’s words', async () => {
  const { model, compile } = await start()
  // Only three of these survive. "Magic" is dropped from the industries and the RSI period of 1e9
  // is cut to 250, while the empty group vanishes without a word.
  const children = [
    { field: 'price', op: 'gt', than: { field: 'ma', args: [20] }, words: 'above the average' },
    { field: 'industry', op: 'in', value: ['半导体', 'Magic'], words: 'chips' },
    { field: 'luck', op: 'gt', value: 7, words: 'lucky ones' },
    { field: 'rsi', args: [1e9], op: 'lt', value: 30 },
    { field: 'advancers', op: 'gt', value: 1, words: 'a rising market' },
    { op: 'any', children: [] },
  ]
  model.follow({
    text: `\`\`\`json\n${JSON.stringify({ conditions: { op: 'all', children }, unmatched: ['cheap'] })}\n\`\`\``,
  })
  const { root, unmatched } = await compile('anything')
  expect(root.children).toMatchObject([
    { field: { id: 'price' }, rhs: { mode: 'field', field: { id: 'ma', args: [20] } } },
    { field: { id: 'industry' }, value: ['半导体'] },
    { field: { id: 'rsi', args: [250] }, value: 30 },
  ])
  // The model's own leftovers come first, then the `words` of each condition that was refused.
  expect(unmatched).toEqual(['cheap', 'lucky ones', 'a rising market'])
  await compile('anything')
  // The second call got its result without asking the model again.
  expect(model.asked).toHaveLength(1)
})

// A refusal in prose and JSON that breaks off must both end in the fallback, not in an error.
test.each([{ text: 'I would rather not.' }, { text: '{"conditions": ' }])(
  'when the model answers %j, the names of the fields are read instead',
  async (reply) => {
    const { model, compile } = await start()
    model.follow(reply)
    expect(await compile('换手率大于3%')).toMatchObject({
      root: { children: [{ field: { id: 'turnoverRate' }, value: 3 }] },
      note: expect.stringContaining('names of the fields') as string,
    })
  },
)
