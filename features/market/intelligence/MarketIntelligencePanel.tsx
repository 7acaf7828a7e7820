/*
 * Shows the state of the whole market that the current instrument belongs to: a temperature score,
 * the spread of rising and falling stocks, and the boards and leaders that move most. One polled
 * request feeds all three cards, and its result is adapted to the reader's locale at each render
 * before it is handed down. The temperature and breadth cards vanish when their part of the
 * overview is absent, while the heat card copes with empty lists. A board picked in the heat card
 * opens its members below.
 */
import { formatInstrumentPrice } from '#app/i18n/numbers/formatInstrumentPrice.ts'
import { formatPercentLabel, percentSign } from '#app/i18n/numbers/percent.ts'
import { formatShortDateTimeInZone } from '#app/i18n/time/zoneTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { MarketBoardMembers } from '#features/market/boards/MarketBoardMembers.tsx'
import { FactList, FundamentalEmpty } from '#features/market/panelParts.tsx'
import {
  InfowayResourceView,
  ResearchLoadError,
  ResearchSourceFootnote,
} from '#features/market/research/InfowayResourceGate.tsx'
import { InstrumentOpenButton, ResearchCard, ServiceNotOpened } from '#features/market/research/researchParts.tsx'
import { useResearchResource } from '#features/market/research/useResearchResource.ts'
import { useResearchSubject } from '#features/market/research/useResearchSubject.ts'
import { usePanelChoice } from '#features/market/usePanelChoice.ts'
import {
  fetchMarketOverview,
  overviewForReader,
  type MarketOverview,
} from '#market-data/reference/infoway/DataMarketOverviewClient.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { marketTimeZoneForMarket } from '#packages/core/markets/zones/marketTimeZone.ts'
import { formatCount, formatFixed, MISSING_NUMBER, withRealMinus } from '#packages/core/numbers/decimals.ts'
import { groupBreadthRows } from './breadthRows.ts'

const POLL_MS = 5 * MINUTE_MS
const SHOWN = { boards: 8, leaders: 5 }

/**
 * Compares with undefined because 0 is a real score and has to be shown as one.
 */
const scoreText = (score: number | undefined) => (score === undefined ? MISSING_NUMBER : formatFixed(score, 0))
const changeText = (percent: number | undefined) => withRealMinus(formatPercentLabel(percent))

/** How the whole market of the instrument stands. */
export function MarketIntelligencePanel() {
  const { t, locale } = useI18n()
  const { enabled, market, lang, isCovered } = useResearchSubject()
  // The key names market and language but not the instrument, so moving to another instrument of
  // the same market keeps the same resource. A market that is not covered is never asked for.
  const resource = useResearchResource(
    `market-overview:${market}:${lang}`,
    enabled && isCovered,
    (signal) => fetchMarketOverview(market, lang, signal),
    { pollMs: POLL_MS },
  )
  return (
    <InfowayResourceView
      resource={resource}
      enabled={enabled}
      notOpened={<ServiceNotOpened reasonKey="marketIntel.infoway.marketIntelNoPermission" />}
      loggedIn={resource.isLoggedIn}
      unsupportedFirst
      unsupported={!isCovered && <FundamentalEmpty title={t('marketIntel.infoway.marketNotCovered')} />}
      loadingLabel={t('marketIntel.common.loadingDots')}
      errorNode={<ResearchLoadError kind="market" error={resource.error} retry={resource.retry} />}
      emptyNode={<FundamentalEmpty title={t('marketIntel.infoway.noMarketIntel')} />}
    >
      {(served) => {
        // Done here and not in the fetcher, so the fetched data stays as served and the locale is
        // applied to it anew at each render.
        const overview = overviewForReader(served, locale)
        return (
          <>
            <Temperature overview={overview} />
            <Breadth overview={overview} />
            <Heat overview={overview} />
            <ResearchSourceFootnote />
          </>
        )
      }}
    </InfowayResourceView>
  )
}

function Temperature({ overview: { temperature } }: { overview: MarketOverview }) {
  const { t } = useI18n()
  if (!temperature) return null
  const { temp, intro, sentiment, valuation, aiSummary } = temperature
  // Turns the score into a sign for colouring: 55 and above gives 1, 40 and below gives -1, and
  // the band between gives 0. A score of 54 is thus still neutral, as is a missing one.
  const mood = sentiment === undefined ? 0 : sentiment >= 55 ? 1 : sentiment <= 40 ? -1 : 0
  return (
    <ResearchCard title={t('marketIntel.infoway.marketTemperature')} aside={intro}>
      <FactList
        facts={[
          { label: t('marketIntel.infoway.temperature'), value: `${scoreText(temp)}/100` },
          { label: t('marketIntel.infoway.sentiment'), value: <span data-sign={mood}>{scoreText(sentiment)}</span> },
          { label: t('marketIntel.infoway.valuationTemperature'), value: scoreText(valuation) },
        ]}
      />
      {aiSummary && (
        <p className="research-text">
          <b>{t('marketIntel.infoway.aiSummary')}</b> {aiSummary}
        </p>
      )}
    </ResearchCard>
  )
}

function Breadth({ overview: { breadth, market } }: { overview: MarketOverview }) {
  const { t } = useI18n()
  if (!breadth) return null
  const { rise, flat, fall, buckets, asOfMs } = breadth
  const total = rise + flat + fall
  // With 3000 rising, 500 flat and 1500 falling the parts are 60, 10 and 30 percent. The check
  // gives 0 for a market without counts, where the division would yield NaN and break the widths.
  const partOf = (count: number) => (total > 0 ? (100 * count) / total : 0)
  const { rows, largest } = groupBreadthRows(buckets)
  // The square root keeps small groups visible beside large ones. If the largest group has 900
  // stocks, one with 9 gets a bar of 10%, where a linear scale would give 1%. Lengths therefore
  // show order and not proportion, and the exact counts stand beside them. A side without a count
  // gets no length.
  const widthOf = (count: number | undefined) => `${100 * Math.sqrt((count ?? 0) / largest)}%`
  // The track is a single image to screen readers, so its label repeats the rising and falling
  // parts as whole percents. In the rows below, a missing count stays blank while a count of 0 is
  // printed, which is why they test with ?? and not with ||.
  return (
    <ResearchCard
      title={t('marketIntel.common.marketBreadth')}
      aside={
        asOfMs &&
        t('reviewFlow.globalMarket.breadthAsOf', {
          time: formatShortDateTimeInZone(asOfMs, marketTimeZoneForMarket(market)),
        })
      }
    >
      <p className="breadth__counts">
        <span data-sign={1}>{t('marketIntel.breadth.rise', { count: formatCount(rise) })}</span>
        <span>{t('marketIntel.breadth.flat', { count: formatCount(flat) })}</span>
        <span data-sign={-1}>{t('marketIntel.breadth.fall', { count: formatCount(fall) })}</span>
      </p>
      <div
        className="breadth__track"
        role="img"
        aria-label={t('marketIntel.breadth.trackAria', {
          up: Math.round(partOf(rise)),
          down: Math.round(partOf(fall)),
        })}
      >
        <span data-sign={1} style={{ width: `${partOf(rise)}%` }} />
        <span style={{ width: `${partOf(flat)}%` }} />
        <span data-sign={-1} style={{ width: `${partOf(fall)}%` }} />
      </div>
      <ul className="breadth__rows" aria-label={t('marketIntel.breadth.rowsAria')}>
        {rows.map(({ label, rise: rising, fall: falling }) => (
          <li key={label}>
            {rising ?? ''}
            <span data-sign={1} data-side="rise">
              <i style={{ width: widthOf(rising) }} />
            </span>
            <b>{label}</b>
            <span data-sign={-1}>
              <i style={{ width: widthOf(falling) }} />
            </span>
            <span>{falling ?? ''}</span>
          </li>
        ))}
      </ul>
    </ResearchCard>
  )
}

function Heat({ overview: { market, industries, concepts, leaders } }: { overview: MarketOverview }) {
  const { t } = useI18n()
  // Sorts a copy, so the overview shared with the other cards is not reordered. The largest gain
  // comes first, and falling boards appear only when fewer than eight others do better.
  const strongestOf = (boards: typeof industries) =>
    boards.toSorted((a, b) => b.changePct - a.changePct).slice(0, SHOWN.boards)
  // The market is part of the key, so a board chosen in one market is not looked up in another.
  // Only the code is kept, and the board itself is found again in the newest data.
  const [boardCode, setBoardCode] = usePanelChoice<string | undefined>(`board:${market}`, undefined)
  // Searches the full lists and not just the eight shown, so an open board stays open when a poll
  // moves it out of the top. If its code is in neither list, the members close although the choice
  // is still held.
  const board = [...industries, ...concepts].find(({ code }) => code === boardCode)
  // A second click on the chosen board clears the choice, which closes the members.
  const rowOf = ({ code, name, changePct, rise, fall }: (typeof industries)[number]) => (
    <li key={code}>
      <Button
        size="xs"
        variant="ghost"
        aria-pressed={boardCode === code}
        onClick={() => setBoardCode(boardCode === code ? undefined : code)}
      >
        {name}
      </Button>
      <small>{t('marketIntel.researchFields.breadthCounts', { rise, fall })}</small>
      <span data-sign={percentSign(changePct)}>{changeText(changePct)}</span>
    </li>
  )
  // Leaders are reduced to one entry per company before the cut to five, so repeats take no
  // places: codes A, B, A, C become A, B, C, each from its first board. The row key is the board's
  // code, because the leader's code may be missing. Entries without a leader code count as one
  // company, so at most one of them remains.
  return (
    <ResearchCard title={t('marketIntel.infoway.industryConceptHeat')}>
      <ul className="research-list">{strongestOf(industries).map(rowOf)}</ul>
      {concepts.length > 0 && <h5>{t('marketIntel.boards.concept')}</h5>}
      <ul className="research-list">{strongestOf(concepts).map(rowOf)}</ul>
      {leaders.length > 0 && <h5>{t('marketIntel.infoway.leadingStocks')}</h5>}
      <ul className="research-list">
        {leaders
          // One company may lead several boards.
          .filter(({ leaderCode }, place) => place === leaders.findIndex((other) => other.leaderCode === leaderCode))
          .slice(0, SHOWN.leaders)
          .map(({ code, leaderCode = '', leaderName = '', leaderLast, leaderChangePct }) => (
            <li key={code}>
              <InstrumentOpenButton code={leaderCode} name={leaderName} market={market} />
              <span>{formatInstrumentPrice(leaderLast, market, leaderCode)}</span>
              <span data-sign={percentSign(leaderChangePct)}>{changeText(leaderChangePct)}</span>
            </li>
          ))}
      </ul>
      {board && <MarketBoardMembers market={market} plate={board.code} name={board.name} />}
    </ResearchCard>
  )
}
