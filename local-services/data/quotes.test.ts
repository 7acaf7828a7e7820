/*
 * Queues a callback ahead of a read of the whole mainland and expects it to have run by the time
 * the read is done.
 */
import { expect, test } from 'vitest'
import { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import { beijing } from './dataService.testing.ts'
import { answerMainlandQuotes } from './quotes.ts'

test('other work goes on during the first read of the whole market', async () => {
  const finished: string[] = []
  setImmediate(() => finished.push('other work'))
  await answerMainlandQuotes(new SimulatedMarket(), beijing('03-03 10:00:07'))
  expect(finished).toEqual(['other work'])
})
