import {
  answerAsOf,
  groupKeyLevels,
  KEY_LEVELS_SLOT,
  latestCloseFromFacts,
  marketEvidenceOf,
} from '#agent/registry/answerSections.ts'
import { structureAnalysisText } from '#agent/answers/evidence/structure/structureAnalysisText.ts'
import { subjectOf } from '#agent/answers/evidence/structure/TurnStructureCards.tsx'
import { levelDecimals } from '#agent/answers/answerInstrument.ts'
import { analysisEvidenceOf, structureItemsOf } from '#agent/registry/chartAgentRegistry.ts'
import { t } from '#app/i18n/i18n.ts'
import { translateTimeframeLabel } from '#app/i18n/translateTimeframeLabel.ts'
import { formatChartPercent } from '#app/i18n/numbers/percent.ts'
import { sanitizeAnswerLink } from '#app/kit/markdown/sanitizeAnswerLink.ts'
import { formatFixed } from '#packages/core/numbers/decimals.ts'
import type { AnswerBlock } from '#packages/core/agent/blocks/AnswerBlock.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import type { AnswerSections, Turn } from '#packages/core/agent/Turn.ts'
import { answerBlocksOf } from './answerBlocks.ts'
import { boundChartLabel } from './contextLabel.ts'

/**
 * The answer as it is put on the clipboard: without markers, and with the moment that it is about. Its chart is named first, as
 * on the screen, since the last of its tables may be about something else.
 */
export function copiedAnswer(turn: Turn, text: string, sections: AnswerSections | undefined): string {
  const asOf = answerAsOf(turn)?.asOf
  const blocks = answerBlocksOf(turn)
  const answer = text
    .replace(`[[${KEY_LEVELS_SLOT}]]`, writeKeyLevels(turn, sections))
    .replaceAll(/\[\[block:(\w+)\]\]/g, (_, id) => {
      const block = blocks.find((one) => one.id === id)
      if (!block) return ''
      const title = asOf ? copiedTitle(turn, block) : datedTitle(turn, block)
      return [title, block.fallbackText].filter(Boolean).join('\n\n')
    })
  const structures = structureItemsOf(turn).map((item) =>
    structureAnalysisText(item, t, { name: subjectOf(turn, item.instrumentId) }),
  )
  return [
    boundChartLabel(turn),
    ...structures,
    withTabs(withoutMarkers(answer).trim()),
    asOf && t('chartAgent.compliance.asOf', { time: asOf }),
  ]
    .filter(Boolean)
    .join('\n\n')
}

/**
 * One table of an answer as it is put on the clipboard. It may be about something else than the answer's chart, so its own
 * title says what it shows.
 */
export function copiedBlock(turn: Turn, text: string, block: AnswerBlock): string {
  return [withTabs(text), datedTitle(turn, block)].filter(Boolean).join('\n\n')
}

function datedTitle(turn: Turn, block: AnswerBlock): string {
  const asOf = blockAsOf(turn, block)
  return [copiedTitle(turn, block), asOf && t('chartAgent.compliance.asOf', { time: asOf })].filter(Boolean).join(' · ')
}

/** Writes the markdown tables of a text with tabs between their cells, as spreadsheets take them. */
function withTabs(text: string): string {
  const lines = text.split('\n').flatMap((line) => {
    const cells = /^\|(.*)\|$/
      .exec(line)?.[1]
      ?.split('|')
      .map((cell) => cell.trim())
    if (!cells) return line
    return cells.every((cell) => /^:?-{3,}:?$/.test(cell)) ? [] : cells.join('\t')
  })
  return lines.join('\n')
}

/**
 * Says what a table shows to whoever has neither the answer nor its chart beside it. Where its figures come from bars of one
 * timeframe, it names that too.
 */
export function copiedTitle(turn: Turn, { title, sources }: AnswerBlock): string {
  const cited = [...marketEvidenceOf(turn), ...analysisEvidenceOf(turn)].filter(({ id }) =>
    sources.some(({ evidenceId }) => evidenceId === id),
  )
  const [interval, ...others] = new Set(cited.flatMap((item) => ('interval' in item ? item.interval : [])))
  const timeframe = interval && others.length === 0 && translateTimeframeLabel(interval, t)
  return [title, timeframe].filter(Boolean).join(' · ')
}

/** Up to when the figures of a block reach. */
export function blockAsOf(turn: Turn, { sources }: AnswerBlock): string | undefined {
  return sources.find((source) => source.asOf)?.asOf ?? answerAsOf(turn)?.asOf
}

/** Takes out the places of evidence and of blocks, also the beginning of one that is still being written. */
export function withoutMarkers(text: string): string {
  return text
    .replaceAll(/ ?\[ref-[\w-]+\]|\[\[[\w:-]+\]\]/g, '')
    .replace(/ ?\[(\[[\w:-]*\]?|r?|re|ref|ref-[\w-]*)$/, '')
}

/** As lists, since a text has no ladder. Each level is told with its distance from the latest close. */
function writeKeyLevels(turn: Turn, sections: AnswerSections | undefined): string {
  // A structure analysis has levels of its own, and is copied with them.
  const keyLevels = structureItemsOf(turn).length > 0 ? [] : (sections?.keyLevels ?? [])
  const latestClose = latestCloseFromFacts(turn)
  const decimals = levelDecimals(
    keyLevels.map(({ price }) => price).concat(latestClose ?? []),
    turn.context?.instrumentId,
  )
  const groups = groupKeyLevels(keyLevels, latestClose)
  const lines = groups.flatMap(({ label: heading, levels }) => [
    heading,
    ...levels.map(({ price, label, distancePct }) =>
      ['-', formatFixed(price, decimals), label, distancePct !== undefined && `(${formatChartPercent(distancePct)})`]
        .filter(Boolean)
        .join(' '),
    ),
  ])
  return lines.length > 0 ? [t('chartAgent.answer.keyLevels'), ...lines].join('\n') : ''
}

/**
 * The addresses that an answer may link to: those of its evidence. Any other could lead people, and what they asked, to
 * the site of whoever wrote a text that the agent has read.
 */
export function linkedAddresses({
  webEvidence,
  researchResults,
  datasetEvidence,
  analysisEvidence,
}: Turn): Set<string> {
  const found = new Set<string>()
  const collect = (value: unknown) => {
    if (!isRecord(value)) return
    const address = typeof value['url'] === 'string' && sanitizeAnswerLink(value['url'])
    if (address) found.add(address)
    Object.values(value).forEach(collect)
  }
  collect([webEvidence, researchResults, datasetEvidence, analysisEvidence])
  return found
}
