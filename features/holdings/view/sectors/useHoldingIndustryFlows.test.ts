/*
 * Checks `readIndustries` against the testing data service at a set Beijing time: one share comes
 * from the day's list, the other from its own company lookup.
 */
import { expect, test } from 'vitest'
import { beijing, connectDataService, within } from '#market-data/dataService.testing.ts'
import { readIndustries } from './useHoldingIndustryFlows.ts'

test("a suspended share has its industry, though the day's list lacks it", async () => {
  connectDataService(beijing('03-03 20:30:00'))
  const industries = await within(1000, readIndustries(['600519.SH', '600666.SH']))
  expect({ traded: industries.get('600519.SH'), suspended: industries.get('600666.SH') }).toEqual({
    traded: '食品饮料',
    suspended: '银行',
  })
})
