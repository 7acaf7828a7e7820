/*
 * Puts the capabilities reader through overlapping calls, a call within the lifetime, and a forced
 * read with the network cut.
 */
import { expect, test } from 'vitest'
import { connectDataService, within } from '#market-data/dataService.testing.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { fetchPickerCategories, getPickerCategoriesSnapshot } from './fetchPickerCategories.ts'

test('capabilities are read strictly, shared, and kept through a failure', async () => {
  const service = connectDataService()
  // Both the flag "true" and the string in HK are text and so read as false, " Stream " is trimmed
  // and lowercased, and "pigeon" is no known channel, so US disappears.
  const depthByMarket = { HK: { channel: ' Stream ', available: 'true' }, US: { channel: 'pigeon' } }
  service.intercept(() =>
    Response.json({ capabilities: { infowayEnabled: 'true', infowayDepthEnabled: true, depthByMarket } }),
  )
  await within(0, Promise.all([fetchPickerCategories(), fetchPickerCategories({ forceRefresh: true })]))
  await within(0, fetchPickerCategories())
  expect(service.requestsTo(DATA_ROUTES.capabilities)).toHaveLength(1)

  // The forced read rejects, yet the earlier answer must remain for the snapshot.
  service.cutNetwork()
  await expect(within(0, fetchPickerCategories({ forceRefresh: true }))).rejects.toThrow('network')
  expect(getPickerCategoriesSnapshot()?.capabilities).toEqual({
    infowayEnabled: false,
    infowayDepthEnabled: true,
    depthByMarket: { HK: { channel: 'stream', provider: 'none', available: false } },
  })
})
