/*
 * Checks how a withdrawal window is derived from its dates and which commission rule wins when
 * several are given.
 */
import { expect, test } from 'vitest'
import { localeStore } from '#app/i18n/i18n.ts'
import type { DistributorCentreInfo } from '#packages/core/wire/distributor.ts'
import { describeCommissionRule, parseWithdrawWindow } from './payoutTexts.ts'

// The default end is day 30, cut to the length of the month: 28 in February, 30 in January. A
// given end may lie in the next month, and 30 February is no date, so there is no window.
test.each([
  { nextWithdrawDate: '2027-02-25', days: { month: 2, startDay: 25, endMonth: 2, endDay: 28 } },
  { nextWithdrawDate: '2027-01-25', days: { month: 1, startDay: 25, endMonth: 1, endDay: 30 } },
  {
    nextWithdrawDate: '2027-01-28',
    withdrawWindowEnd: '2027-02-03',
    days: { month: 1, startDay: 28, endMonth: 2, endDay: 3 },
  },
  { nextWithdrawDate: '2027-02-30', days: undefined },
])('the window from $nextWithdrawDate', ({ days, ...info }) => {
  expect(parseWithdrawWindow(info)).toEqual(days)
})

/**
 * Max stands before Pro here, but the text must name Pro first; Pro's yearly 0 must be left out.
 */
const packageRules = { commissionCents: { max: { yearly: 9000 }, pro: { monthly: 550, yearly: 0 } } }

// Most rows add a weaker rule that has to lose, such as the rate of 5 beside the package amounts.
test.each<[Partial<DistributorCentreInfo>, string]>([
  [{ plan: 'affiliate', packageRules }, '20% of what a referred customer pays in the first 24 months'],
  [{ plan: 'affiliate', commissionMonths: 0 }, '20% of everything'],
  [{ packageRules, commissionRate: 5 }, 'Pro monthly ¥5.50, Max yearly ¥90.00.'],
  [{ packageRules: { commissionCents: {} }, commissionRate: 5 }, 'follows the rules'],
  [{ effectiveCommission: { type: 'percent', rate: 8 }, commissionRate: 5 }, '8% of each'],
  [{ effectiveCommission: { type: 'fixed' }, commissionPerOrder: 300 }, '¥3.00 for each'],
])('the most specific commission rule is described: %j', async (rule, text) => {
  await localeStore.getState().setLocale('en')
  expect(describeCommissionRule({ status: 'active', ...rule })).toContain(text)
})
