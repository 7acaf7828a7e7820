import { expect, test } from 'vitest'
import { findCatalogueFaults } from './walkCatalogue.testing.ts'

test('the global edition lists every category truly, and finds Japan, India and Taiwan too', async () => {
  expect(await findCatalogueFaults()).toEqual([])
})
