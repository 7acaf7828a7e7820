/*
 * Shows analyst ratings, valuation and a company profile for a covered stock or fund. Ratings and
 * valuation load at once, while the larger profile is a second request of the same type that waits
 * until the user opens it. Both answers are merged into one record, and a single view built from
 * it feeds all cards. Errors exist on two levels: a request can fail as a whole, or an answer can
 * arrive with errors for single sections, in which case the other cards still show. Some cards
 * also offer to pass their content to the AI agent.
 */
import { useState } from 'react'
import { openAskAi } from '#agent/asking/entry/askAi.ts'
import { AskAiButton } from '#agent/asking/entry/AskAiButton.tsx'
import { instrumentMentionFor } from '#agent/asking/entry/askedObjects.ts'
import { entryObjectKey } from '#agent/asking/entry/entryKeys.ts'
import { formatPercent2, formatPercentLabel, percentSign } from '#app/i18n/numbers/percent.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { Button } from '#app/kit/button/Button.tsx'
import { MarketBoardMembers } from '#features/market/boards/MarketBoardMembers.tsx'
import { FactList, FundamentalEmpty, FundamentalLoading, signedQuantity } from '#features/market/panelParts.tsx'
import {
  InfowayResourceView,
  ResearchLoadError,
  ResearchSourceFootnote,
  StaleDataBadge,
} from '#features/market/research/InfowayResourceGate.tsx'
import { eventsCardEntry, ratingsCardEntry, valuationCardEntry } from '#features/market/research/researchEntries.ts'
import {
  InstrumentOpenButton,
  MiniTrendLine,
  ResearchCard,
  ServiceNotOpened,
} from '#features/market/research/researchParts.tsx'
import { useInfowayReference } from '#features/market/research/useResearchResource.ts'
import { useResearchSubject } from '#features/market/research/useResearchSubject.ts'
import { usePanelChoice } from '#features/market/usePanelChoice.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import type { EntryData } from '#packages/core/agent/TurnRequest.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { formatFixed, MISSING_NUMBER, withRealMinus } from '#packages/core/numbers/decimals.ts'
import { listOf } from '#packages/core/records/readFields.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { NextEarningsBlock } from './NextEarningsBlock.tsx'
import { buildSecurityView, mergeSecurityRows, revenueShares, type SecurityView } from './securityView.ts'

const TYPE = 'infoway_security_intelligence'
/**
 * Joined with commas this is the section list of the second request. The order also decides which
 * section's error is shown when several fail.
 */
const DETAIL_SECTIONS = ['company', 'panorama', 'drivers', 'concepts', 'events']
/**
 * These names are the stems of the source's field names: pe leads to cur_pe, avg_pe, pe_list,
 * pe_rank and pe_tips.
 */
const METRICS = ['pe', 'pb', 'ps', 'dvd_yld'] as const
/**
 * A single character in this range is enough to treat a text as Chinese, so a sentence that mixes
 * in Latin abbreviations still does.
 */
const HAS_CHINESE = /[\u3400-\u9FFF]/
/** The source writes in Chinese or English. To others the figures beside it say the same. */
const isReadIn = (locale: string, text: string) => (HAS_CHINESE.test(text) ? locale.startsWith('zh') : locale === 'en')

/**
 * Numbers that arrive as text are not converted and show the missing mark.
 */
const fixed = (value: unknown) => (isFiniteNumber(value) ? formatFixed(value, 2) : MISSING_NUMBER)
/**
 * The dividend yield arrives as a fraction, so 0.025 becomes 2.5 before it is formatted as a
 * percentage. The other metrics are plain ratios with two decimals.
 */
const metricText = (metric: (typeof METRICS)[number], value: unknown) =>
  metric === 'dvd_yld' ? formatPercent2(isFiniteNumber(value) ? 100 * value : null) : fixed(value)

/** What analysts think of a company abroad, how it is valued, and what it does. */
export function SecurityIntelligencePanel() {
  const { t, locale } = useI18n()
  const { nameOf } = useInstrumentNames()
  const { stock, enabled, symbol, lang, isCovered } = useResearchSubject()
  const [isExpanded, setExpanded] = usePanelChoice('panorama', false)
  // Other instrument types get the notice that this does not apply, and neither request is sent
  // for them.
  const applies = isCovered && ['stock', 'etf'].includes(stock.type)
  const main = useInfowayReference(TYPE, { symbol, lang, sections: 'valuation,ratings' }, enabled && applies)
  // Collapsing the card turns this request off again through its last argument.
  const detail = useInfowayReference(
    TYPE,
    { symbol, lang, sections: DETAIL_SECTIONS.join(',') },
    enabled && applies && isExpanded,
  )
  // Either row may still be undefined here: the second one is until the user first expands the
  // card.
  const record = mergeSecurityRows(main.data?.[0], detail.data?.[0])
  // Loading and error states follow the first request, but the data handed on is the merged
  // record. A slow or failed second request therefore never replaces the whole panel and is
  // reported inside its own card.
  return (
    <InfowayResourceView
      resource={{ ...main, data: record }}
      enabled={enabled}
      notOpened={<ServiceNotOpened reasonKey="marketIntel.infoway.analystNoPermission" />}
      loggedIn={main.isLoggedIn}
      unsupportedFirst
      unsupported={!applies && <FundamentalEmpty title={t('marketIntel.infoway.notApplicable')} />}
      loadingLabel={t('marketIntel.common.loadingDots')}
      errorNode={<ResearchLoadError kind="security" error={main.error} retry={main.retry} />}
      emptyNode={<FundamentalEmpty title={t('marketIntel.infoway.noSecurityIntel')} />}
    >
      {(merged) => {
        const view = buildSecurityView(merged, nameOf(stock), !locale.startsWith('zh'))
        // Only the first failed section is shown, so errors in drivers and events give one
        // message, the one for drivers. A single retry is enough because all these sections belong
        // to one request.
        const detailError = DETAIL_SECTIONS.map((section) => view.errors[section]).find(Boolean)
        // The two cards are checked separately, so failed ratings leave the valuation in place.
        // The request's own error is shown here as well, since a reload can fail while an earlier
        // record is still on screen. The panorama is drawn only once its own data is there,
        // because the view also exists without it.
        return (
          <>
            {view.errors['ratings'] ? (
              <SectionError error={view.errors['ratings']} retry={main.retry} />
            ) : (
              <Consensus view={view} stock={stock} />
            )}
            {view.errors['valuation'] ? (
              <SectionError error={view.errors['valuation']} retry={main.retry} />
            ) : (
              <ValuationHistory view={view} stock={stock} />
            )}
            <StaleDataBadge stale={main.stale} />
            {main.error !== undefined && <ResearchLoadError kind="security" error={main.error} retry={main.retry} />}
            <ResearchCard
              title={t('marketIntel.infoway.companyPanorama')}
              aside={
                <Button size="xs" variant="ghost" aria-expanded={isExpanded} onClick={() => setExpanded(!isExpanded)}>
                  {t('marketIntel.common.showDetails')}
                </Button>
              }
            >
              {isExpanded && detail.loading && !detail.data && (
                <FundamentalLoading label={t('marketIntel.common.loading')} />
              )}
              {detail.error !== undefined && (
                <ResearchLoadError kind="security" error={detail.error} retry={detail.retry} />
              )}
              <StaleDataBadge stale={detail.stale} />
              {detailError !== undefined && <SectionError error={detailError} retry={detail.retry} />}
              {isExpanded && detail.data && <Panorama view={view} stock={stock} />}
            </ResearchCard>
            <ResearchSourceFootnote partial={Object.keys(view.errors).length > 0} />
          </>
        )
      }}
    </InfowayResourceView>
  )
}

/** The source could tell the rest of the company, but not this. */
function SectionError({ error, retry }: { error: unknown; retry: () => void }) {
  // A section's error is a raw value inside the answer, so it is turned into text and wrapped in
  // an Error, the form in which it is passed on here.
  return <ResearchLoadError error={new Error(trimmedText(error))} retry={retry} />
}

interface CardProps {
  view: SecurityView
  stock: StockInfo
}

/** Lets the user ask about a card, if the agent can name its instrument. */
function AskAboutCard({
  scene,
  stock,
  values,
  data,
}: {
  scene: string
  stock: StockInfo
  /**
   * Spread after the symbol, so an entry named symbol would replace the one from the mention.
   */
  values?: Record<string, string>
  /**
   * Null is allowed for a card that has only texts to pass on.
   */
  data: EntryData | null
}) {
  const mention = instrumentMentionFor(stock)
  const object = entryObjectKey('stock-fundamental', stock.instrumentId)
  // Without a mention the question could not say which instrument it is about, so the button is
  // left out.
  if (!mention) return null
  const { label: symbol, mentions } = mention
  // The spread leaves the object field out altogether when there is no key, instead of passing it
  // as undefined.
  return (
    <AskAiButton
      scene={scene}
      onAsk={() => openAskAi({ scene, values: { symbol, ...values }, mentions, data, ...(object && { object }) })}
    />
  )
}

function Consensus({ view: { ratings }, stock }: CardProps) {
  const { t } = useI18n()
  const { total, buy, hold, sell, noOpinion, targetLow, targetHigh, close, date, trend } = ratings
  // Text for the agent, carrying the same counts as the card. A missing target is left out here,
  // while the card shows the missing mark for it.
  const summary = [
    t('marketIntel.infoway.institutions', { count: total }),
    `${t('marketIntel.infoway.buyOverweight')} ${buy}`,
    `${t('marketIntel.infoway.hold')} ${hold}`,
    `${t('marketIntel.infoway.underweightSell')} ${sell}`,
    ...(targetLow === undefined ? [] : [`${t('marketIntel.infoway.targetLow')} ${fixed(targetLow)}`]),
    ...(targetHigh === undefined ? [] : [`${t('marketIntel.infoway.targetHigh')} ${fixed(targetHigh)}`]),
  ].join(t('marketIntel.common.listSeparator'))
  // With a total of 0 the badge shows the missing mark, the ask button disappears and the bar
  // stays empty instead of dividing by zero. Otherwise the bar is the buying share, so 12 of 20
  // fills 60%. The entry's ratings list is empty because the counts travel in the summary text.
  return (
    <ResearchCard
      title={t('marketIntel.infoway.analystConsensus')}
      aside={
        <>
          <Badge>{total > 0 ? t('marketIntel.infoway.institutions', { count: total }) : MISSING_NUMBER}</Badge>
          {total > 0 && (
            <AskAboutCard
              scene="research.ratings"
              stock={stock}
              values={{ summary }}
              data={ratingsCardEntry({ instrumentId: stock.instrumentId, ratings: [] })}
            />
          )}
        </>
      }
    >
      <div className="consensus-bar" aria-hidden>
        <span style={{ width: `${total > 0 ? (100 * buy) / total : 0}%` }} />
      </div>
      <FactList
        facts={[
          { label: t('marketIntel.infoway.buyOverweight'), value: <span data-sign={1}>{buy}</span> },
          { label: t('marketIntel.infoway.targetLow'), value: fixed(targetLow) },
          { label: t('marketIntel.infoway.hold'), value: hold },
          { label: t('marketIntel.infoway.targetHigh'), value: fixed(targetHigh) },
          { label: t('marketIntel.infoway.underweightSell'), value: <span data-sign={-1}>{sell}</span> },
          { label: t('marketIntel.infoway.referenceClose'), value: fixed(close) },
          { label: t('marketIntel.researchFields.noOpinion'), value: noOpinion },
        ]}
      />
      <MiniTrendLine points={trend} label={t('marketIntel.researchFields.ratingTrend')} />
      {date && <p className="market-note">{t('marketIntel.infoway.ratingDate', { date })}</p>}
    </ResearchCard>
  )
}

/** Each figure beside its own past, and its place in the industry. */
function ValuationHistory({ view: { valuation }, stock }: CardProps) {
  const { t, locale } = useI18n()
  const { cur_pe: pe, cur_pb: pb, rank_total: rankTotal } = valuation
  const nameOf = (metric: (typeof METRICS)[number]) =>
    metric === 'dvd_yld' ? t('marketIntel.common.dividendYield') : metric.toUpperCase()
  // Uses the same formatting as the rows below, so the agent is told the figures that the user
  // sees, such as PE 18.20.
  const metrics = METRICS.map((metric) => `${nameOf(metric)} ${metricText(metric, valuation[`cur_${metric}`])}`)
  return (
    <ResearchCard
      title={t('marketIntel.infoway.valuationCoordinates')}
      aside={
        <AskAboutCard
          scene="research.valuation"
          stock={stock}
          values={{ metrics: metrics.join(t('marketIntel.common.listSeparator')) }}
          data={valuationCardEntry({ instrumentId: stock.instrumentId, pe, pb, peTtm: undefined })}
        />
      }
    >
      {METRICS.map((metric) => {
        // The source's remark is printed only for readers of its language. For others it is
        // dropped without a substitute.
        const tips = trimmedText(valuation[`${metric}_tips`])
        const rank = valuation[`${metric}_rank`]
        // Values in the history that are not finite numbers are removed before drawing, so the
        // line joins their neighbours and leaves no gap. A rank is printed only if it is a number.
        return (
          <div key={metric} className="valuation-row">
            <span>{nameOf(metric)}</span>
            <b>{metricText(metric, valuation[`cur_${metric}`])}</b>
            <MiniTrendLine
              points={listOf(valuation[`${metric}_list`]).filter(isFiniteNumber)}
              label={t('marketIntel.researchFields.valuationTrend')}
            />
            <small>
              {t('marketIntel.researchFields.average')} {metricText(metric, valuation[`avg_${metric}`])}
              {isFiniteNumber(rank) && ` · ${t('marketIntel.researchFields.sourceRank')} ${rank}/${String(rankTotal)}`}
              {tips && isReadIn(locale, tips) && ` · ${tips}`}
            </small>
          </div>
        )
      })}
    </ResearchCard>
  )
}

function Panorama({ view, stock }: CardProps) {
  const { t } = useI18n()
  const { companyName, companyProfile, industry, concepts, tags, related, historical, drivers, events } = view
  // Collects false, undefined or empty entries that are filtered out before joining. The counts
  // are compared with undefined so that 0 rising stocks still show, and both are needed for the
  // text to appear.
  const standing = [
    industry.rank && t('marketIntel.researchFields.industryRank', { rank: industry.rank, count: industry.count ?? '' }),
    industry.rise !== undefined &&
      industry.fall !== undefined &&
      t('marketIntel.researchFields.breadthCounts', { rise: industry.rise, fall: industry.fall }),
  ]
  // The earnings block is mounted in here, so its own request starts only after the user has
  // opened the card and the details have arrived. In the event list, trim removes the trailing
  // space when a delay has no reason, and empty parts are filtered so that no separator stands
  // alone.
  return (
    <>
      <p className="research-text">
        <b>{companyName}</b> {industry.name}
      </p>
      {companyProfile && <p className="research-text">{companyProfile}</p>}
      <p className="market-note">{standing.filter(Boolean).join(' · ')}</p>
      <Chips items={tags} />
      <Concepts concepts={concepts} market={stock.market ?? ''} />
      <RevenueShareBars
        title={t('marketIntel.researchFields.business')}
        shares={revenueShares(historical['business'], historical['currency'])}
      />
      <RevenueShareBars
        title={t('marketIntel.researchFields.regionals')}
        shares={revenueShares(historical['regionals'], historical['currency'])}
      />
      {drivers.length > 0 && <h5>{t('marketIntel.researchFields.drivers')}</h5>}
      <Chips items={drivers} />
      {related.length > 0 && <h5>{t('marketIntel.researchFields.related')}</h5>}
      <div className="research-chips">
        {related.map((company) => (
          <InstrumentOpenButton key={company.code} {...company} market={stock.market ?? ''} />
        ))}
      </div>
      <NextEarningsBlock />
      {events.length > 0 && (
        <h5>
          {t('marketIntel.researchFields.events')}
          <AskAboutCard
            scene="research.events"
            stock={stock}
            data={eventsCardEntry({ instrumentId: stock.instrumentId, events })}
          />
        </h5>
      )}
      <ul className="research-list">
        {events.map(({ id, date, title, note, isDelayed, delayReason, isLive }) => (
          <li key={id}>
            <span>{title}</span>
            <span>
              {[
                date,
                note,
                isDelayed && `${t('marketIntel.researchFields.delayed')} ${delayReason}`.trim(),
                isLive && t('marketIntel.researchFields.live'),
              ]
                .filter(Boolean)
                .join(' · ')}
            </span>
          </li>
        ))}
      </ul>
    </>
  )
}

/** Each opens the members of its board. */
function Concepts({ concepts, market }: { concepts: SecurityView['concepts']; market: string }) {
  const { t } = useI18n()
  // Keeps the whole concept and not just its code, so the open members keep their name and board
  // even if the list changes. The choice lives in this component and is gone once the card is
  // collapsed.
  const [board, setBoard] = useState<SecurityView['concepts'][number]>()
  // Has to stay below the hooks, because React needs the same hooks to run on each render, with or
  // without concepts.
  if (concepts.length === 0) return null
  // A concept without a code is still listed, with its name as key, but its button is disabled
  // since there is no board to open.
  return (
    <>
      <h5>{t('marketIntel.boards.concept')}</h5>
      <ul className="research-list">
        {concepts.map((concept) => (
          <li key={concept.code || concept.name}>
            <Button
              size="xs"
              variant="ghost"
              disabled={!concept.code}
              aria-pressed={board?.code === concept.code}
              onClick={() => setBoard(board?.code === concept.code ? undefined : concept)}
            >
              {concept.name}
            </Button>
            {concept.inflow !== undefined && (
              <small>
                {t('marketIntel.researchFields.inflow')} {signedQuantity(concept.inflow)}
              </small>
            )}
            <span data-sign={percentSign(concept.changePct)}>
              {withRealMinus(formatPercentLabel(concept.changePct))}
            </span>
          </li>
        ))}
      </ul>
      {board && <MarketBoardMembers market={market} plate={board.code} name={board.name} />}
    </>
  )
}

/**
 * Each text is its own React key, so the items have to differ from one another.
 */
function Chips({ items }: { items: readonly string[] }) {
  return (
    <div className="research-chips">
      {items.map((item) => (
        <Badge key={item}>{item}</Badge>
      ))}
    </div>
  )
}

function RevenueShareBars({ title, shares }: { title: string; shares: ReturnType<typeof revenueShares> }) {
  // Returns before the heading, so a company without a usable breakdown shows no empty section.
  if (shares.length === 0) return null
  return (
    <>
      <h5>{title}</h5>
      <ul className="share-bars">
        {shares.map(({ name, percent }) => (
          <li key={name}>
            <span>{name}</span>
            <i style={{ width: `${percent}%` }} />
            <span>{formatFixed(percent, 1)}%</span>
          </li>
        ))}
      </ul>
    </>
  )
}
