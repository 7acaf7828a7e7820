/*
 * Lists what a scan left out of its ranking, under one heading per reason. Omissions first receive
 * their present names and are then grouped by reason. Within a reason they are merged twice, by
 * subject and cause and then by equal detail, so that a shared cause is written once.
 */
import type { Translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { instrumentDisplayName } from '#market-data/instruments/instrumentNames.ts'
import { translateScriptMessage } from '#scripts/editor/translateScriptMessage.ts'
import { StrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import { entryRejectReasonLabels } from '#scripts/run/rejectReasons.ts'
import { shortTitleOf } from '#scripts/scans/scanChoices.ts'
import { NOTICE_LABEL_KEYS, OMISSION_REASONS, type ScanOmission } from '#scripts/scans/scanResults.ts'

/**
 * The Record type makes a reason without a label a compile error.
 */
const REASON_LABEL_KEYS: Record<ScanOmission['reason'], string> = {
  fetchFailed: 'scriptStudio.crossScanner.omitted.fetchFailed',
  tooFewBars: 'scriptStudio.crossScanner.omitted.tooFewBars',
  notInWatchlist: 'scriptStudio.crossScanner.omitted.notInWatchlist',
  scriptError: 'scriptStudio.crossScanner.omitted.scriptError',
  lookahead: 'scriptStudio.crossScanner.lookahead',
  changed: 'scriptStudio.crossScanner.omitted.changed',
  noSignal: 'scriptStudio.crossScanner.omitted.noSignal',
}

/** Names all that has no row in a ranking, reason by reason. */
export function Omissions({ omissions }: { omissions: readonly ScanOmission[] }) {
  const { t } = useI18n()
  // The map only collects. The order of the headings comes from OMISSION_REASONS, and a reason
  // without entries gets none.
  const byReason = groupBy(omissions.map(withPresentNames), ({ reason }) => reason)
  if (omissions.length === 0) return null
  return (
    <section className="scan-result__omissions" aria-label={t('scriptStudio.crossScanner.leftOut')} tabIndex={0}>
      <h3>{t('scriptStudio.crossScanner.leftOut')}</h3>
      <dl>
        {OMISSION_REASONS.filter((reason) => byReason.has(reason)).map((reason) => (
          <div key={reason} data-reason={reason}>
            <dt>{t(REASON_LABEL_KEYS[reason])}</dt>
            {linesOf(byReason.get(reason)!, t).map((line) => (
              <dd key={line}>{line}</dd>
            ))}
          </div>
        ))}
      </dl>
    </section>
  )
}

/** In the language of the page. */
function withPresentNames(omission: ScanOmission): ScanOmission {
  const { stock, strategyId } = omission
  // The recorded title serves when the strategy has left the catalog or has an empty title there.
  const strategyTitle = (strategyId && StrategyCatalog.getById(strategyId)?.title) || omission.strategyTitle
  return { ...omission, strategyTitle, stockName: stock ? instrumentDisplayName(stock) : omission.stockName }
}

/** A strategy is named once, with its stocks. Those that fared the same on the same stocks share a line. */
function linesOf(omissions: readonly ScanOmission[], t: Translate): string[] {
  // The key pairs the strategy, or the stock where there is no strategy title, with the cause. One
  // strategy failing in two ways thus yields two subjects.
  const bySubject = groupBy(
    omissions,
    (each) => `${each.strategyTitle ?? each.stockName}\n${each.refusal ?? each.notice ?? each.message}`,
  )
  const subjects = [...bySubject.values()].map((group) => {
    // The first entry can speak for the group, since the key made title and cause equal.
    const { strategyTitle = '' } = group[0]!
    const stocks = group.flatMap(({ stockName }) => stockName ?? []).join(' / ')
    // Empty parts are dropped before the split, so if the short title is empty, the stocks move up
    // and become the name.
    const [name, ...details] = [shortTitleOf(strategyTitle), stocks, causeOf(group[0]!, t)].filter(Boolean)
    return { name, detail: details.join(' · ') }
  })
  // Strategies A and B that both have the detail "X / Y · cause" end up in one line, with their
  // names joined.
  return [...groupBy(subjects, ({ detail }) => detail)].map(([detail, group]) => {
    const name = group.map((subject) => subject.name).join(t('scriptStudio.hooks.listJoin'))
    return detail ? t('scriptStudio.crossScanner.withDetail', { name, detail }) : name
  })
}

/**
 * Takes refusal, then notice, then message, the same precedence as the grouping key in linesOf.
 */
function causeOf({ refusal, notice, message = '' }: ScanOmission, t: Translate): string {
  if (refusal) return entryRejectReasonLabels()[refusal]
  return notice ? t(NOTICE_LABEL_KEYS[notice]) : translateScriptMessage(message)
}

/**
 * A Map keeps insertion order, so groups appear in the order of their first item.
 */
function groupBy<Item>(items: readonly Item[], keyOf: (item: Item) => string): Map<string, Item[]> {
  const groups = new Map<string, Item[]>()
  for (const item of items) groups.set(keyOf(item), [...(groups.get(keyOf(item)) ?? []), item])
  return groups
}
