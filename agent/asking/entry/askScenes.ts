import { t } from '#app/i18n/i18n.ts'
import type { Mention } from '#packages/core/agent/TurnRequest.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import type { AskAiOptions, AskEntryRoute, AskValues } from './AskAiOptions.ts'

/** A place on another screen from which the user can ask. */
export interface AskScene {
  /** The text that names what is asked about. It is given the values of the question. */
  subjectKey: string
  /** The questions that the scene offers, the most useful one first. */
  presets: readonly { intent: string; ask: string }[]
  /** What the intent "one_click" analyses: the chart, or the instrument that the question names. */
  oneClick?: 'chart' | 'target'
  /** Whether the user picks one of the questions first. */
  opensMenu?: boolean
}

/** Whoever lets the user ask from a new place adds its row. A screen whose scene has no row shows no button. */
export const ASK_SCENES: Record<string, AskScene> = {}

const ONE_CLICK = 'one_click'

interface QuestionExtras {
  prompt?: string
  mentions?: readonly Mention[]
}

/** The question that an intent of a scene stands for, whole and in its two parts. */
export function presetQuestionText(
  scene: string,
  intent: string,
  values: AskValues = {},
  extras: QuestionExtras = {},
): { subject: string; ask: string; text: string } {
  const row = askSceneOf(scene)
  const subject = row ? t(row.subjectKey, values) : (extras.prompt ?? namesOf(extras.mentions))
  if (intent === 'custom') return { subject, ask: '', text: t('chartAgent.entry.question.custom', { subject }) }
  const preset = row?.presets.find((candidate) => candidate.intent === intent) ?? row?.presets[0]
  if (!preset) return { subject, ask: '', text: subject }
  if (preset.intent !== ONE_CLICK) return joinQuestion(subject, t(preset.ask))
  if (row?.oneClick === 'chart') {
    const ask = t('chartAgentStructure.presetQuestion')
    return { subject, ask, text: ask }
  }
  const { symbol } = values
  return joinQuestion(
    symbol ? t('chartAgent.entry.question.symbol', { symbol }) : subject,
    t('chartAgent.entry.question.oneClick'),
  )
}

export function entryRouteFor(
  { scene, dispatch = 'fill', conversation, data, mentions }: AskAiOptions,
  intent: string,
): AskEntryRoute {
  const route = intent === ONE_CLICK ? 'structure' : 'ask'
  const isAboutTarget = route === 'structure' && askSceneOf(scene)?.oneClick === 'target'
  return withoutUndefined({
    scene,
    intent,
    dispatch,
    route,
    conversation,
    data: route === 'structure' ? undefined : (data ?? undefined),
    presetTarget: isAboutTarget ? mentions?.find(({ kind }) => kind === 'instrument') : undefined,
  })
}

export function askSceneOf(scene: string): AskScene | undefined {
  return Object.hasOwn(ASK_SCENES, scene) ? ASK_SCENES[scene] : undefined
}

function joinQuestion(subject: string, ask: string): { subject: string; ask: string; text: string } {
  return { subject, ask, text: t('chartAgent.entry.question.preset', { subject, ask }) }
}

function namesOf(mentions: readonly Mention[] = []): string {
  return mentions.map(({ name }) => name).join(t('configUi.common.listSeparator'))
}
