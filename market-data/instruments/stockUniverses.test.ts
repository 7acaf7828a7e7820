/*
 * Loads both stock universes at once with the credentials cleared, so that the catalogue has to
 * answer a visitor. The count guards against a shortened mainland list, and the missing code shows
 * that the filter on status works.
 */
import { expect, test } from 'vitest'
import { connectDataService } from '#market-data/dataService.testing.ts'
import { clearInMemoryCredentials } from '#services/auth/credentials.ts'
import { fetchAShareUniverse, fetchUsStockUniverse } from './stockUniverses.ts'

test('a visitor gets every stock of a market, and none that has been delisted', async () => {
  connectDataService()
  clearInMemoryCredentials()
  const [mainland, american] = await Promise.all([fetchAShareUniverse(), fetchUsStockUniverse()])
  expect(mainland.length).toBeGreaterThan(280)
  expect(mainland.map(({ code }) => code)).not.toContain('000155.SZ')
  expect(american).toContainEqual(
    expect.objectContaining({ code: 'AAPL', market: 'US', type: 'stock', availabilityStatus: 'ready' }),
  )
})
