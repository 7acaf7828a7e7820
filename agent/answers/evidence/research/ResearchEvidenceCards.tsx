/*
 * Collects what was looked up for one turn: facts of the answer, research results grouped by
 * target, datasets and web searches, in that order. Results with an equal target share a section,
 * where TargetGroup tells the range once, then the facts, failures and evidence cards of each
 * result. Two things are worked out first for the whole turn, so that nothing is told twice: the
 * notes already shown elsewhere, and the facts that research results bring themselves. Web
 * references are numbered on from one search to the next.
 */
import { barTimeText } from '#agent/answers/answerInstrument.ts'
import { AnswerMetricGridView } from '#agent/answers/blocks/figures/AnswerMetricGridView.tsx'
import { CitedEvidence } from '#agent/answers/evidence/cards/CitedEvidence.ts'
import { turnNotes } from '#agent/answers/evidence/turnNotes.ts'
import { toolLabel } from '#agent/answers/turns/toolProgress.ts'
import type { Translate } from '#app/i18n/i18n.ts'
import { formatDateTimeInZone } from '#app/i18n/time/zoneTexts.ts'
import { translateTimeframeLabel } from '#app/i18n/translateTimeframeLabel.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import type { AnswerFact, ResearchResult, ResearchTarget, Turn } from '#packages/core/agent/Turn.ts'
import { DatasetEvidenceCard } from './DatasetEvidenceCard.tsx'
import {
  AnnouncementEvidenceCard,
  CompanyFinancialEvidenceCard,
  FundamentalEvidenceCard,
  NewsEvidenceCard,
} from './researchCards.tsx'
import {
  isAnnouncementEvidence,
  isCompanyFinancialEvidence,
  isFundamentalEvidence,
  isNewsEvidence,
} from './researchRecords.ts'
import { researchTargetLabel } from './researchTargetLabel.ts'
import { WebReferenceCard } from './WebReferenceCard.tsx'

interface ResearchEvidenceCardsProps {
  turn: Turn
  citedIds?: readonly string[]
}

/** What the agent has looked up for an answer, by the instrument that it was about. */
export function ResearchEvidenceCards({ turn, citedIds = [] }: ResearchEvidenceCardsProps) {
  const { researchResults = [], datasetEvidence = [], webEvidence = [], answer } = turn
  // The texts that turnNotes gives for this turn. Each group leaves them out of its unknowns, so
  // the same sentence does not appear twice.
  const shownNotes = new Set(turnNotes(turn, [], { dropStopNotice: turn.stopped === true }).map(({ text }) => text))
  const researched = new Set(researchResults.flatMap(({ facts }) => facts.map(factKey)))
  // Facts that a research result also holds appear in that result's group, so they are dropped
  // here. Label and value must both match: the same label with another value stays.
  const ownFacts = answer.facts.filter((fact) => !researched.has(factKey(fact)))
  // A search starts after the references of those before it: if the first found 5 pages and the
  // second 3, the second starts at 6. The order of webEvidence therefore decides the numbers.
  return (
    <CitedEvidence value={citedIds}>
      <Facts facts={ownFacts} />
      {groupByTarget(researchResults).map((results, index) => (
        <TargetGroup key={index} turnId={turn.id} results={results} shownNotes={shownNotes} />
      ))}
      {datasetEvidence.map((evidence) => (
        <DatasetEvidenceCard key={evidence.id} turnId={turn.id} evidence={evidence} />
      ))}
      {webEvidence.map((evidence, index) => (
        <WebReferenceCard
          key={evidence.id}
          turnId={turn.id}
          evidence={evidence}
          firstNumber={countWebReferences(webEvidence.slice(0, index)) + 1}
        />
      ))}
    </CitedEvidence>
  )
}

interface TargetGroupProps {
  turnId: string
  /** About one target. */
  results: readonly ResearchResult[]
  /**
   * Texts to leave out of this group's unknowns.
   */
  shownNotes: ReadonlySet<string>
}

function TargetGroup({ turnId, results, shownNotes }: TargetGroupProps) {
  const { t } = useI18n()
  // groupByTarget makes no empty group, so there is a first result. Its target can stand for the
  // group, as the instrument, source, range and bar settings are equal in all of them.
  const { target } = results[0]!
  const { label, timezone, timezoneNote } = researchTargetLabel(target, t)
  const rangeLabel = t(`chartAgent.research.range.${target.rangeKind}`)
  // One price summary in the group changes the whole line: times are written as bars, and
  // interval, adjustment and a foreign currency are added.
  const hasSummary = results.some(({ toolName }) => toolName === 'calculate_summary')
  // The range of a single bar reaches to its end, which may be the next day already.
  const isOneBar = results.some(({ evidence }) => evidence?.barCount === 1)
  const times = [target.fromMs, isOneBar ? target.fromMs : target.toMs].map((timeMs) =>
    // A price summary is about bars, which are named as on the chart.
    hasSummary ? barTimeText(timeMs, target.interval, target.instrumentId) : formatDateTimeInZone(timeMs, timezone),
  )
  // Equal texts fall together, so a single bar, whose start is used twice above, shows one time
  // instead of a range from it to itself.
  const range = [...new Set(times)].join('—')
  const { exchange, currency, source, rangeKind } = target
  // The full account, for the tooltip. A missing currency is said outright here, while the visible
  // line below leaves it out.
  const detail = [
    t(`chartAgent.research.source.${source}`),
    exchange,
    currency || t('chartAgent.research.currencyMissing'),
    range,
    timezoneNote || timezone,
  ]
  // The short line that is always visible. It names only what departs from the usual: a range
  // other than 'recent', a currency other than CNY. Entries that are false or empty are filtered
  // out when it is drawn.
  const binding = [
    rangeKind !== 'recent' && rangeLabel,
    ...(hasSummary ? barTexts(target, t) : []),
    range,
    hasSummary && currency !== 'CNY' && currency,
    timezoneNote,
  ]
  // A set, because several results may report the same gap, and because the text serves as the
  // React key below, which has to be unique.
  const unknowns = new Set(results.flatMap((result) => result.unknowns).filter((text) => !shownNotes.has(text)))
  return (
    <section className="evidence" aria-label={t('chartAgent.research.aria', { label })}>
      <header className="evidence__head">
        <h5>{label}</h5>
      </header>
      <Tooltip content={detail.filter(Boolean).join(' · ')}>
        <p>{binding.filter(Boolean).join(' · ')}</p>
      </Tooltip>
      <Facts facts={results.flatMap(({ facts }) => facts)} />
      {results.map((result, index) => {
        const { toolName, state, newsEvidence, fundamentalEvidence, companyFinancialEvidence, announcementEvidence } =
          result
        const shared = { turnId }
        // A failure does not hide the evidence: a card is drawn for whatever passes its type
        // check, whatever the state. Any state other than 'succeeded' and 'rejected' is told as
        // failed.
        return (
          <div key={index}>
            {state !== 'succeeded' && (
              <p>
                {t('chartAgent.research.failure', {
                  tool: toolLabel(toolName),
                  state: t(`chartAgent.research.${state === 'rejected' ? 'rejected' : 'failed'}`),
                })}
              </p>
            )}
            {isNewsEvidence(newsEvidence) && (
              <NewsEvidenceCard {...shared} evidence={newsEvidence} rangeLabel={rangeLabel} timeZone={timezone} />
            )}
            {isFundamentalEvidence(fundamentalEvidence) && (
              <FundamentalEvidenceCard {...shared} evidence={fundamentalEvidence} timeZone={timezone} />
            )}
            {isCompanyFinancialEvidence(companyFinancialEvidence) && (
              <CompanyFinancialEvidenceCard {...shared} evidence={companyFinancialEvidence} />
            )}
            {isAnnouncementEvidence(announcementEvidence) && (
              <AnnouncementEvidenceCard {...shared} evidence={announcementEvidence} />
            )}
          </div>
        )
      })}
      {[...unknowns].filter(Boolean).map((text) => (
        <p key={text}>{text}</p>
      ))}
    </section>
  )
}

/** They are numbered through all searches. */
export function countWebReferences(webEvidence: Turn['webEvidence'] = []): number {
  return webEvidence.reduce((count, { items }) => count + items.length, 0)
}

function Facts({ facts }: { facts: readonly AnswerFact[] }) {
  // Facts with the same label and value are shown once, at the place of the first.
  const distinct = [...new Map(facts.map((fact) => [factKey(fact), fact])).values()]
  if (distinct.length === 0) return null
  return <AnswerMetricGridView items={distinct.map(({ label, value }) => ({ label, cell: { text: value } }))} />
}

function factKey({ label, value }: AnswerFact): string {
  // JSON keeps the border between the two parts: "a" with "bc" and "ab" with "c" get different
  // keys, which plain joining would mix up.
  return JSON.stringify([label, value])
}

function barTexts({ interval, adjustment }: ResearchTarget, t: Translate): string[] {
  return [translateTimeframeLabel(interval, t), t(`chartAgent.evidence.adjustment.${adjustment}`)]
}

/** In the order in which the targets first come. */
function groupByTarget(results: readonly ResearchResult[]): ResearchResult[][] {
  // A Map keeps the order in which keys were first set, so adding to a group later does not move
  // it.
  const groups = new Map<string, ResearchResult[]>()
  for (const result of results) {
    const { instrumentId, source, rangeKind, interval, adjustment, fromMs, toMs } = result.target
    // Targets are separate objects, so they are compared by their fields as text. The tool is not
    // among them: news and a price summary for the same target and range share a group. One
    // differing field, such as toMs, makes a new group.
    const key = JSON.stringify([instrumentId, source, rangeKind, interval, adjustment, fromMs, toMs])
    groups.set(key, [...(groups.get(key) ?? []), result])
  }
  return [...groups.values()]
}
