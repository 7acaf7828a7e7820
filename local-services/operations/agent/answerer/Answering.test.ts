/*
 * Checks when an answer counts as having met other people's words, with a scripted answerer that
 * writes the number of earlier turns and the flag as its text.
 */
import { expect, test } from 'vitest'
import { openAgent, question } from '#local-services/operations/agent/agent.testing.ts'

test('an answer remembers what other people wrote, also from earlier turns', async () => {
  const agent = await openAgent(async (answering) => {
    const { reading } = answering
    // `earlierTurns()` has to run before the flag is read below, because it also takes over the
    // flags of those turns.
    const [{ question: asked }, earlier] = [reading.request, reading.earlierTurns()]
    if (asked === 'What is new?') await answering.use('read_market_news', {})
    answering.write(`${earlier.length}, ${reading.hasOthersWords()}`)
  })
  const ask = async (fields: Parameters<typeof question>[0]) => {
    const { answer, conversationId } = await agent.answer(question(fields))
    return { text: answer.interpretation, conversationId }
  }
  const { conversationId, text } = await ask({ question: 'Hello?' })
  const entry = { scene: 'news', intent: 'explain', dispatch: 'fill' as const, data: { kind: 'news' as const } }
  // The calls are awaited from top to bottom, so `later` finds two turns and inherits its flag
  // from `reading`, without using a tool itself.
  expect({
    own: text,
    reading: (await ask({ question: 'What is new?', conversationId })).text,
    later: (await ask({ question: 'And now?', conversationId })).text,
    filledIn: (await ask({ origin: 'edited_prefill' })).text,
    withData: (await ask({ entry })).text,
    elsewhere: (await ask({})).text,
  }).toEqual({
    own: '0, false',
    reading: '1, true',
    later: '2, true',
    filledIn: '0, true',
    withData: '0, true',
    elsewhere: '0, false',
  })
})
