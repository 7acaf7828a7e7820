/*
 * Turns the questions of past turns into skill texts. For each turn it collects the names of the
 * instruments involved, along with the titles of saved scripts and the names of alerts, and passes
 * them with the question to `skillTextFromQuestion`. A turn without a reusable question gives an
 * empty string, which the list version filters out.
 */
import { instrumentCodeOf, instrumentNameOf } from '#agent/answers/answerInstrument.ts'
import { directTurnLabel } from '#agent/answers/turns/ClickEventLine.tsx'
import { plainMentionLabel } from '#agent/asking/entry/askedObjects.ts'
import { analysisEvidenceOf } from '#agent/registry/chartAgentRegistry.ts'
import { useAlertStore } from '#features/alerts/rules/AlertStore.ts'
import type { InstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { collectEvidenceInstruments } from '#packages/core/agent/checkKeyLevelSources.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { isPresetQuestion, skillTextFromQuestion } from './skillTexts.ts'

/** The questions of a conversation that can be asked again of another instrument. */
export function reusableQuestionsOf(turns: readonly Turn[], nameOf?: InstrumentNames['nameOf']): string[] {
  return turns.map((turn) => reusableQuestionOf(turn, nameOf)).filter(Boolean)
}

/** Empty for a turn that a button has started. */
export function reusableQuestionOf(turn: Turn, nameOf?: InstrumentNames['nameOf']): string {
  const { question } = turn
  if (directTurnLabel(turn) || isPresetQuestion(question)) return ''
  const scripts = useScriptStore.getState().savedScripts.map(({ title }) => title)
  const alerts = useAlertStore.getState().alerts.map(({ name }) => name)
  return skillTextFromQuestion(
    question,
    instrumentNamesOf(turn, nameOf),
    [...scripts, ...alerts].map(plainMentionLabel),
  )
}

/** Whatever the question may call each of the instruments that its answer is about. */
function instrumentNamesOf(turn: Turn, nameOf?: InstrumentNames['nameOf']): string[][] {
  const { context, researchResults = [] } = turn
  const compared = analysisEvidenceOf(turn).flatMap((item) => (item.kind === 'symbol_comparison' ? item.symbols : []))
  // One instrument may be the context, a research target and part of a comparison at once; the set
  // keeps it a single time.
  const ids = new Set([
    context?.instrumentId,
    ...researchResults.map(({ target }) => target.instrumentId),
    ...collectEvidenceInstruments(turn).values(),
    ...compared.map(({ instrumentId }) => instrumentId),
  ])
  return [...ids].flatMap((id) => {
    // A turn without a context puts undefined into the set.
    if (!id) return []
    const targets = researchResults.filter(({ target }) => target.instrumentId === id)
    const told = targets.flatMap(({ target }) => [target.name, target.displaySymbol])
    // Each instrument has a list of its own, so its names stay together. The names from its
    // research targets are added because they can differ from the one looked up here.
    return [[instrumentNameOf(id, nameOf), instrumentCodeOf(id), ...told]]
  })
}
