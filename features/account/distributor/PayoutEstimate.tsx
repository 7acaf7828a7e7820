/*
 * Shows the quota that is left and an estimate of what a withdrawal pays out. The amount comes in
 * as fen, while the quota and the amounts in the answer are yuan, so only the comparison with the
 * quota divides by FEN_PER_YUAN. A positive, finite amount mounts an inner component that waits,
 * asks distributorApi once and keeps the answer or a failure as its state.
 */
import { useEffect, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { ErrorLine } from '#app/kit/status/ErrorLine.tsx'
import type { PayoutEstimateResult, PayoutInfo } from '#packages/core/wire/distributor.ts'
import { distributorApi } from './distributorApi.ts'
import { FEN_PER_YUAN, formatMoney } from './payoutTexts.ts'

const DEBOUNCE_MS = 400

/** What would be left of a withdrawal after taxes and fees. */
export function PayoutEstimate({ amountFen, info: { remainingQuota } }: { amountFen: number; info: PayoutInfo }) {
  const { t } = useI18n()
  // Without a quota there is no quota line, and the limit below falls back to Infinity, so no
  // amount is over it. A quota of 0 still counts: 100 fen is 1 yuan, which is more than 0.
  const quota = remainingQuota === undefined ? undefined : { amount: formatMoney(remainingQuota) }
  return (
    <div className="ks-setting-note">
      {Number.isFinite(amountFen) && amountFen > 0 && <Estimate key={amountFen} amountFen={amountFen} />}
      {quota && <p>{t('configUi.distributor.quotaRemaining', quota)}</p>}
      {amountFen / FEN_PER_YUAN > (remainingQuota ?? Infinity) && (
        <ErrorLine>{t('configUi.distributor.quotaOver', quota)}</ErrorLine>
      )}
      <p>{t('configUi.distributor.estimateNote')}</p>
    </div>
  )
}

/** Each amount mounts its own, so a late answer for an earlier amount reaches nobody. */
function Estimate({ amountFen }: { amountFen: number }) {
  const { t } = useI18n()
  const [estimate, setEstimate] = useState<PayoutEstimateResult | 'failed'>()
  useEffect(() => {
    const ask = () => void distributorApi.getPayoutEstimate(amountFen).then(setEstimate, () => setEstimate('failed'))
    const timer = setTimeout(ask, DEBOUNCE_MS)
    // Typing on within the delay unmounts this instance and drops its request before it is sent.
    return () => clearTimeout(timer)
  }, [amountFen])
  if (!estimate) return <p>{t('configUi.distributor.estimateLoading')}</p>
  if (estimate === 'failed') return <ErrorLine>{t('configUi.distributor.estimateFailed')}</ErrorLine>
  // A missing tax counts as 0, but serviceFee gets no default, because a missing fee is worded
  // differently from a fee of ¥0.00.
  const { realAmount, personTax = 0, vaTax = 0, surtax = 0, serviceFee } = estimate
  const fee =
    typeof serviceFee === 'number'
      ? t('configUi.distributor.estimateServiceFee', { amount: formatMoney(serviceFee) })
      : t('configUi.distributor.estimateServiceFeeExtra')
  return (
    <p role="status">
      {t('configUi.distributor.estimateSummary', {
        real: formatMoney(realAmount),
        personTax: formatMoney(personTax),
        vat: formatMoney(vaTax + surtax),
        fee,
      })}
    </p>
  )
}
