/*
 * Shows the cost figures of a stock's holders together with the flow of the main force. The panel
 * loads both, keeps the latest chip record and settles each state without figures, so the card
 * below it can count on a record. The card keeps the reader's two choices, scope and level, and
 * derives the price band from them on each render. Only the band depends on these choices; the
 * other figures stay the same.
 */
import { useCallback } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { formatPercent2, formatPercentLabel } from '#app/i18n/numbers/percent.ts'
import { Segmented } from '#app/kit/form/choice/Segmented.tsx'
import { useAnswer } from '#app/kit/loading/useAnswer.ts'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { LoginToViewState } from '#features/account/LoginToViewState.tsx'
import { useMarketInstrument } from '#features/market/MarketInstrument.ts'
import { formatCompactDate, FundamentalEmpty, FundamentalLoading, SectionNote } from '#features/market/panelParts.tsx'
import { usePanelChoice } from '#features/market/usePanelChoice.ts'
import { supportsChipData } from '#market-data/reference/companies/coverage.ts'
import { MAIN_FORCE_WINDOW_DAYS, mainForceFlowPercent } from '#market-data/reference/trading/mainForceFlows.ts'
import {
  fetchChipPerfWithFallback,
  fetchMoneyFlowSeriesWithFallback,
} from '#market-data/reference/trading/tradingStatistics.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { formatFixed, MISSING_NUMBER, withRealMinus } from '#packages/core/numbers/decimals.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { chipPriceBand, type ChipLevel, type ChipRecord, type ChipScope } from './chipFigures.ts'

const log = createLogger('ChipCardPanel')

/** In these calendar days there are always 30 trading days, even after the longest holidays. */
const FLOW_CALENDAR_DAYS = 55

/**
 * Zero, negative and NaN prices all fail the comparison and show as missing, not as 0.00.
 */
const priceText = (price: number) => (price > 0 ? formatFixed(price, 2) : MISSING_NUMBER)

/** At which prices the holders of the shares have bought them. */
export function ChipCardPanel() {
  const { t } = useI18n()
  const stock = useMarketInstrument()
  const isSignedIn = useAuthStore((auth) => auth.isLoggedIn)
  const isSupported = supportsChipData(stock)
  // The function changes only with the stock, the support for it or the login, so other renders
  // hand useAnswer the same one.
  const load = useCallback(async () => {
    // The hooks have to run before the early returns below, so this guard is what keeps requests
    // from going out for an unsupported stock or a signed-out reader.
    if (!isSupported || !isSignedIn) return undefined
    // Both requests run side by side. A failure of the chips rejects the whole load and leads to
    // the error state, while a failure of the flows is caught on its own and becomes an empty
    // list.
    const [chips, flows] = await Promise.all([
      fetchChipPerfWithFallback(stock),
      // Without the flows the card still shows the chips.
      fetchMoneyFlowSeriesWithFallback(stock, FLOW_CALENDAR_DAYS).catch((error: unknown) => {
        log.warn('主力资金流加载失败', messageOf(error))
        return []
      }),
    ])
    // The last record is taken as the current one, so the fetcher has to deliver them oldest
    // first. An empty list gives undefined here, which ends in the empty state below.
    return { chips: chips.at(-1), mainForce: mainForceFlowPercent(flows) }
  }, [stock, isSupported, isSignedIn])
  const { value, isLoading, error, reload } = useAnswer(load)
  // The order matters: load also resolves to undefined when the stock is unsupported or nobody is
  // signed in, and without these two checks first that would read as a stock without data.
  if (!isSupported) return <FundamentalEmpty title={t('panelExtras.chipCard.unsupported')} />
  if (!isSignedIn) return <LoginToViewState />
  if (isLoading) return <FundamentalLoading label={t('panelExtras.chipCard.loading')} />
  if (error !== undefined) return <ErrorState message={t('marketIntel.common.loadFailed')} onRetry={reload} />
  if (!value?.chips) return <FundamentalEmpty title={t('panelExtras.chipCard.empty')} />
  return <ChipCard chips={value.chips} mainForce={value.mainForce} />
}

interface ChipCardProps {
  chips: ChipRecord
  mainForce: ReturnType<typeof mainForceFlowPercent>
}

function ChipCard({ chips, mainForce }: ChipCardProps) {
  const { t } = useI18n()
  const [scope, setScope] = usePanelChoice<ChipScope>('chipScope', 'all')
  const [level, setLevel] = usePanelChoice<ChipLevel>('chipLevel', '90')
  // The rate also becomes the width of the bar in percent, so it must stay within 0 and 100: a
  // rate of 103 would otherwise push the bar out of its frame.
  const winnerRate = clamp(chips.winnerRate, 0, 100)
  // Half counts as winning: 50 gives 1 and 49.9 gives -1. The figure and the bar share this sign
  // and so agree in colour.
  const winnerSign = winnerRate >= 50 ? 1 : -1
  const band = chipPriceBand(chips, scope, level)
  // Disabling the 70 option does not change a level chosen earlier. Whoever picks 70 under all
  // holders and then switches to main arrives at this pair, and the range then says that it is not
  // supported.
  const isUnsupported = scope === 'main' && level === '70'
  return (
    <div className="chip-card">
      <SectionNote>{formatCompactDate(chips.tradeDate)}</SectionNote>
      <div className="chip-card__choices">
        <Segmented
          size="sm"
          aria-label={t('panelExtras.chipCard.scopeAria')}
          value={scope}
          options={[
            { value: 'all', label: t('panelExtras.chipCard.scopeAll') },
            { value: 'main', label: t('panelExtras.chipCard.scopeMain') },
          ]}
          onChange={setScope}
        />
        <Segmented
          size="sm"
          aria-label={t('panelExtras.chipCard.concentrationAria')}
          value={level}
          options={[
            { value: '90', label: t('panelExtras.chipCard.level90') },
            {
              value: '70',
              label: t('panelExtras.chipCard.level70'),
              disabled: scope === 'main',
              ...(scope === 'main' && { title: t('panelExtras.chipCard.level70Disabled') }),
            },
          ]}
          onChange={setLevel}
        />
      </div>
      <dl className="chip-card__figures">
        <div>
          <dt>{t('panelExtras.chipCard.winnerRate')}</dt>
          <dd data-sign={winnerSign}>{formatPercent2(winnerRate)}</dd>
        </div>
        <div>
          <dt>{t('panelExtras.chipCard.avgCost')}</dt>
          <dd>{priceText(chips.weightAvg)}</dd>
        </div>
        <Tooltip
          content={t('panelExtras.chipCard.mainForceTooltip', { days: mainForce?.daysUsed ?? MAIN_FORCE_WINDOW_DAYS })}
        >
          <div>
            <dt>{t('panelExtras.chipCard.mainForce')}</dt>
            <dd data-sign={mainForce ? (mainForce.pct < 0 ? -1 : 1) : undefined}>
              {withRealMinus(formatPercentLabel(mainForce?.pct))}
            </dd>
          </div>
        </Tooltip>
      </dl>
      <div className="chip-card__bar" data-sign={winnerSign}>
        <span style={{ width: `${winnerRate}%` }} />
      </div>
      <p className="chip-card__range">
        {t('panelExtras.chipCard.priceRange', { level })}
        <span>
          {isUnsupported
            ? t('panelExtras.chipCard.notSupported')
            : band
              ? `${priceText(band.low)} – ${priceText(band.high)}`
              : MISSING_NUMBER}
        </span>
      </p>
    </div>
  )
}
