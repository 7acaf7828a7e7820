import { ChevronDown, ChevronRight } from 'lucide-react'
import { useEffect, useState } from 'react'
import { openAskAi } from '#agent/asking/entry/askAi.ts'
import { AskAiButton } from '#agent/asking/entry/AskAiButton.tsx'
import { instrumentMentionFor } from '#agent/asking/entry/askedObjects.ts'
import { entryObjectKey } from '#agent/asking/entry/entryKeys.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { Segmented } from '#app/kit/form/choice/Segmented.tsx'
import { FactList, FundamentalEmpty, FundamentalLoading } from '#features/market/panelParts.tsx'
import {
  InfowayResourceGate,
  ResearchLoadError,
  StaleDataBadge,
} from '#features/market/research/InfowayResourceGate.tsx'
import { financialsCardEntry } from '#features/market/research/researchEntries.ts'
import { ServiceNotOpened } from '#features/market/research/researchParts.tsx'
import { formatResearchNumber } from '#features/market/research/researchValues.ts'
import { useInfowayReference } from '#features/market/research/useResearchResource.ts'
import { useResearchSubject } from '#features/market/research/useResearchSubject.ts'
import { usePanelChoice } from '#features/market/usePanelChoice.ts'
import { OVERSEAS_MARKETS } from '#packages/core/markets/marketCode.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isOneOf } from '#packages/core/records/readFields.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'
import { InfowaySectionTable } from './InfowaySectionTable.tsx'
import { recentResearchPeriods } from './researchItems.ts'

const PERIODS_ASKED = 6
const PERIOD_TYPES = { fq: 'quarter', fh: 'halfYear', fy: 'year' } as const
const SECTIONS = [
  { type: 'infoway_statistics', titleKey: 'marketIntel.infoway.sections.statistics' },
  { type: 'infoway_earnings', titleKey: 'marketIntel.infoway.sections.earnings' },
  { type: 'infoway_dividend_payout', titleKey: 'marketIntel.infoway.sections.dividends' },
  { type: 'infoway_revenue', titleKey: 'marketIntel.infoway.sections.revenue' },
]

type PeriodType = keyof typeof PERIOD_TYPES

/** The accounts of a company abroad. */
export function InfowayFinancialsPanel() {
  const { t } = useI18n()
  const { stock, enabled, market, symbol, lang } = useResearchSubject()
  const [periodType, setPeriodType] = usePanelChoice<PeriodType>('financialPeriod', 'fq')
  /** How many periods each open section shows, for the agent. */
  const [periods, setPeriods] = useState<{ key: string; counts: Record<string, number> }>({ key: '', counts: {} })
  const isSupported = isOneOf(market, OVERSEAS_MARKETS)
  const profile = useInfowayReference('infoway_symbol_info', { symbol, lang }, enabled && isSupported)
  const key = `${symbol}|${periodType}`
  const count = periods.key === key ? Math.max(0, ...Object.values(periods.counts)) : 0
  const mention = count > 0 ? instrumentMentionFor(stock) : undefined
  const notePeriods = (type: string, shown: number) =>
    setPeriods((known) => {
      const counts = known.key === key ? known.counts : {}
      return known.key === key && counts[type] === shown ? known : { key, counts: { ...counts, [type]: shown } }
    })
  const ask = () => {
    const object = entryObjectKey('stock-fundamental', stock.instrumentId)
    openAskAi({
      scene: 'research.financials',
      values: {
        symbol: mention!.label,
        periods: t(`marketIntel.researchFields.periodCount.${PERIOD_TYPES[periodType]}`, { count }),
      },
      mentions: mention!.mentions,
      data: financialsCardEntry({ instrumentId: stock.instrumentId, periods: count }),
      ...(object && { object }),
    })
  }
  return (
    <InfowayResourceGate
      enabled={enabled}
      notOpened={<ServiceNotOpened reasonKey="marketIntel.infoway.instrumentNoPermission" />}
      loggedIn={profile.isLoggedIn}
      unsupported={!isSupported && <FundamentalEmpty title={t('marketIntel.common.instrumentNoData')} />}
    >
      {profile.loading && !profile.data && <FundamentalLoading label={t('marketIntel.common.loading')} />}
      {profile.error !== undefined && <ResearchLoadError error={profile.error} retry={profile.retry} />}
      <StaleDataBadge stale={profile.stale} />
      {profile.data?.[0] && <InfowayCompanySection company={profile.data[0]} />}
      {profile.data?.length === 0 && <FundamentalEmpty title={t('marketIntel.common.noData')} />}
      <div className="research-toolbar">
        <Segmented
          size="sm"
          aria-label={t('marketIntel.researchFields.period')}
          value={periodType}
          options={Object.entries(PERIOD_TYPES).map(([value, name]) => ({
            value: value as PeriodType,
            label: t(`marketIntel.researchFields.${name}`),
          }))}
          onChange={setPeriodType}
        />
        {mention && <AskAiButton scene="research.financials" onAsk={ask} />}
      </div>
      {SECTIONS.map((section) => (
        <InfowayFinancialSection
          key={section.type}
          section={section}
          symbol={symbol}
          lang={lang}
          periodType={periodType}
          onPeriods={notePeriods}
        />
      ))}
    </InfowayResourceGate>
  )
}

function InfowayCompanySection({ company }: { company: ReferenceRow }) {
  const { t } = useI18n()
  const numberText = (value: unknown) => (isFiniteNumber(value) ? formatResearchNumber(value) : '')
  const { total_shares: total, circulating_shares: floating, website } = company
  const isWhole = isFiniteNumber(total) && total === floating
  const facts = [
    { label: t('marketIntel.fundamental.profile.exchange'), value: trimmedText(company['exchange']) },
    { label: t('marketIntel.researchFields.industry'), value: trimmedText(company['industry']) },
    {
      label: t(`marketIntel.common.${isWhole ? 'totalShareFullyCirculating' : 'totalShare'}`),
      value: numberText(total),
    },
    { label: t('marketIntel.fundamental.profile.circulatingShare'), value: isWhole ? '' : numberText(floating) },
    { label: t('marketIntel.fundamental.profile.hkShares'), value: numberText(company['hk_shares']) },
    { label: 'EPS', value: numberText(company['eps']) },
    { label: 'EPS TTM', value: numberText(company['eps_ttm']) },
    { label: 'BPS', value: numberText(company['bps']) },
    { label: t('marketIntel.researchFields.ceo'), value: trimmedText(company['ceo']) },
    { label: t('marketIntel.researchFields.total_employees'), value: numberText(company['total_employees']) },
    { label: t('marketIntel.researchFields.founded'), value: trimmedText(company['founded']) },
    { label: t('marketIntel.researchFields.website'), value: trimmedText(website) },
    { label: t('marketIntel.researchFields.isin'), value: trimmedText(company['isin']) },
    { label: t('marketIntel.researchFields.name_local'), value: trimmedText(company['name_local']) },
  ].filter(({ value }) => value)
  return facts.length > 0 && <FactList isWide facts={facts} />
}

interface SectionProps {
  section: (typeof SECTIONS)[number]
  symbol: string
  lang: string
  periodType: PeriodType
  onPeriods: (type: string, count: number) => void
}

/** It asks for its data once it is open. */
function InfowayFinancialSection({ section: { type, titleKey }, symbol, lang, periodType, onPeriods }: SectionProps) {
  const { t } = useI18n()
  const [isOpen, setOpen] = usePanelChoice(type, type === SECTIONS[0]!.type)
  const params = { symbol, lang, period_type: periodType, periods: PERIODS_ASKED }
  const { data, loading, error, stale, retry } = useInfowayReference(type, params, isOpen)
  const count = data && recentResearchPeriods(data).length
  useEffect(() => {
    if (count !== undefined) onPeriods(type, count)
    // oxlint-disable-next-line react-hooks/exhaustive-deps -- the owner's function is new with each render
  }, [type, count, symbol, periodType])
  return (
    <section className="research-card">
      <Button
        size="xs"
        variant="ghost"
        aria-expanded={isOpen}
        icon={<Icon icon={isOpen ? ChevronDown : ChevronRight} size="sm" />}
        onClick={() => setOpen(!isOpen)}
      >
        {t(titleKey)}
      </Button>
      {isOpen && (
        <>
          {loading && !data && <FundamentalLoading label={t('marketIntel.common.loading')} />}
          {error !== undefined && !data && <ResearchLoadError error={error} retry={retry} />}
          <StaleDataBadge stale={stale} />
          {data &&
            (data.length > 0 ? (
              <InfowaySectionTable type={type} rows={data} />
            ) : (
              <FundamentalEmpty title={t('marketIntel.common.noData')} />
            ))}
        </>
      )}
    </section>
  )
}
