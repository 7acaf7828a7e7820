// How the records of the payout programme are put into words.
import { t } from '#app/i18n/i18n.ts'
import { formatFixed } from '#packages/core/numbers/decimals.ts'
import { AFFILIATE_TERMS } from '#features/account/affiliate.ts'
import type {
  CommissionAmounts,
  DistributorCentreInfo,
  PayoutAccount,
  PayoutInfo,
  Withdrawal,
} from '#packages/core/wire/distributor.ts'

/**
 * Divides amounts that arrive in fen or cents before they reach formatMoney, which takes yuan: 550
 * becomes ¥5.50.
 */
export const FEN_PER_YUAN = 100

const PLAN_RATES = new Map([['affiliate', AFFILIATE_TERMS.commissionPercent]])
/**
 * Sets the order in which products are listed, whatever the order of the keys in the package
 * rules; other products there are ignored.
 */
const PAID_PRODUCTS = ['pro', 'max']
const DEFAULT_WINDOW_END_DAY = 30

interface WithdrawWindow {
  month: number
  startDay: number
  endMonth: number
  endDay: number
}

export function formatMoney(yuan: number): string {
  return `¥${formatFixed(yuan, 2)}`
}

/**
 * Without a valid start there is no window. A missing or invalid end falls back to the start's
 * month, on day 30 or its last day: a start of 2027-02-25 gives 2/25 to 2/28. The end is not
 * compared with the start.
 */
export function parseWithdrawWindow({ nextWithdrawDate, withdrawWindowEnd }: PayoutInfo): WithdrawWindow | undefined {
  const start = parseDate(nextWithdrawDate)
  if (!start) return undefined
  const end = parseDate(withdrawWindowEnd) ?? {
    month: start.month,
    day: Math.min(DEFAULT_WINDOW_END_DAY, start.lastDay),
  }
  return { month: start.month, startDay: start.day, endMonth: end.month, endDay: end.day }
}

/**
 * Takes the first rule that applies: the rate of the plan, the amounts per product, the effective
 * commission, the general rate, the amount per order, and at last a default sentence. A missing
 * centre gives an empty text.
 */
export function describeCommissionRule(
  centre: DistributorCentreInfo | null | undefined,
  { showsYearly = true } = {},
): string {
  if (!centre) return ''
  const {
    plan = '',
    commissionMonths: months = AFFILIATE_TERMS.durationMonths,
    effectiveCommission: effective,
  } = centre
  const rate = PLAN_RATES.get(plan)
  // A plan with a known rate wins over everything else. Months of 0 mean no time limit, and only a
  // missing value takes the default duration.
  if (rate)
    return t(
      months > 0 ? 'configUi.distributor.windowPercentCommission' : 'configUi.distributor.lifetimePercentCommission',
      { rate, months },
    )

  const periods = showsYearly ? (['monthly', 'yearly'] as const) : (['monthly'] as const)
  // Gives one text for each period with a numeric amount of at least `leastCents`, and an empty
  // list when there is none.
  const listAmounts = (product: string, amounts: CommissionAmounts | undefined, leastCents: number) =>
    periods.flatMap((period) => {
      const cents = amounts?.[period]
      if (typeof cents !== 'number' || cents < leastCents) return []
      return t(`configUi.distributor.amounts.${product}.${period}`, { amount: formatMoney(cents / FEN_PER_YUAN) })
    })
  // An empty list gives false instead of a sentence without amounts, so that the next rule gets
  // its turn. `percent` does the same for a missing rate, but words a rate of 0.
  const fixed = (amounts: string[]) =>
    amounts.length > 0 && t('configUi.distributor.fixedCommission', { list: joinList(amounts) })
  const percent = (value: number | undefined) =>
    typeof value === 'number' && t('configUi.distributor.percentCommission', { rate: value })

  const byProduct = centre.packageRules?.commissionCents
  // Package amounts shut out the weaker rules even when none of them can be listed: an empty
  // commissionCents beside a rate of 5 leads to the default sentence. Products need at least 1
  // cent to be named, while an effective amount of 0 is still told.
  const text = byProduct
    ? fixed(PAID_PRODUCTS.flatMap((product) => listAmounts(product, byProduct[product], 1)))
    : (effective?.type === 'fixed' ? fixed(listAmounts('any', effective, 0)) : percent(effective?.rate)) ||
      percent(centre.commissionRate) ||
      (typeof centre.commissionPerOrder === 'number' &&
        t('configUi.distributor.amountCommission', { amount: formatMoney(centre.commissionPerOrder / FEN_PER_YUAN) }))
  return text || t('configUi.distributor.commissionDefault')
}

export function describePayoutBreakdown({
  channel,
  realAmount,
  personTax,
  vaTax,
  surtax,
  serviceFee,
}: Withdrawal): string {
  // Only flex withdrawals with a known received amount have a breakdown; others give an empty
  // text.
  if (channel !== 'flex' || typeof realAmount !== 'number') return ''
  // VAT and surtax are told as one sum, 2 + 1 as ¥3.00. It stays undefined, and is left out below,
  // only when both are missing.
  const hasVat = typeof vaTax === 'number' || typeof surtax === 'number'
  // The keys double as the ends of the translation keys, and their order is the order of the text.
  const amounts = {
    breakdownReal: realAmount,
    breakdownPersonTax: personTax,
    breakdownVat: hasVat ? (vaTax ?? 0) + (surtax ?? 0) : undefined,
    breakdownServiceFee: serviceFee,
  }
  return joinList(
    Object.entries(amounts).flatMap(([name, yuan]) =>
      typeof yuan === 'number' ? t(`configUi.distributor.${name}`, { amount: formatMoney(yuan) }) : [],
    ),
  )
}

export function describePayoutAccount({ accountName, accountType, bankName, accountNo }: PayoutAccount): string {
  const provider = accountType === 'alipay' ? t('configUi.distributor.alipay') : (bankName ?? '')
  // Only the last four characters of the account number are shown; a shorter number appears whole.
  return `${accountName || '--'} · ${provider} ****${accountNo.slice(-4)}`
}

function joinList(texts: string[]): string {
  return texts.join(t('configUi.common.listSeparator'))
}

/**
 * Reads the date at the start of the text and ignores what follows, such as a time. Text that
 * doesn't match leaves the month at 0, which the range check refuses.
 */
function parseDate(text: string | undefined) {
  const [year = 0, month = 0, day = 0] =
    /^(\d{4})-(\d\d?)-(\d\d?)/
      .exec(text ?? '')
      ?.slice(1)
      .map(Number) ?? []
  // Day 0 of the next month is the last day of this one. Date.UTC counts months from 0, so the
  // month as written already points to the next: (2027, 2, 0) is 28 February.
  const lastDay = new Date(Date.UTC(year, month, 0)).getUTCDate()
  return month >= 1 && month <= 12 && day >= 1 && day <= lastDay ? { month, day, lastDay } : undefined
}
