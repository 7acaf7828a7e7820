import { isFlag, isText, itemsOf, optionalOf, recordOf, wholeOf } from '#packages/core/records/guards.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import type { TurnMode } from './TurnRequest.ts'

/** The parts of the agent that a service may lack. An absent flag means off. */
const AGENT_FEATURES = [
  'projects',
  'memberData',
  'multiChart',
  'chartDisplay',
  'stockScreen',
  'indicatorActions',
  'modelSelection',
  'answerBlocks',
  /** Finds the conversation of an entry's object. */
  'entryConversations',
  /** Accepts questions from other screens, with their data. */
  'entries',
  /** Answers during a replay as of what it has shown. */
  'replayCutoff',
  'chartScope',
  /** Runs the structure analysis as a whole, and over timeframes that the user chooses. */
  'structureAnalysis',
  'structureTimeframes',
] as const
export type AgentFeature = (typeof AGENT_FEATURES)[number]

export interface InputLimits {
  /** Of the request's JSON text in UTF-8. */
  maxRequestBytes: number
  /** In Unicode code points. */
  maxQuestionChars: number
}

/** The instruments and timeframes that the agent can read, by the beginnings of the instruments' ids. */
export interface AgentChartScope {
  markets: { idPrefixes: string[]; intervals: string[] }[]
}

/** Somebody who can answer: a language model, or the rules that need none. */
export interface AgentModel {
  id: string
  displayName: string
  /** The group under which the user finds it. */
  tier: string
  /** Whether it reads pictures. */
  vision: boolean
}

/** What a user has chosen for all questions to come. */
export interface AgentPreferences {
  modelId: string
  thinking: 'on' | 'off'
}

/** The service's answer to what it can do now, for this user. */
export interface AgentCapabilities {
  enabled: boolean
  allowedModes: TurnMode[]
  features: Partial<Record<AgentFeature, boolean>>
  inputLimits?: InputLimits
  /** Counts only with its flag. */
  chartScope?: AgentChartScope
  /** While it is required, no question is accepted until the user has accepted every document. */
  consent?: { required: boolean; documents: { kind: string; version: string; url: string }[] }
  imageInput?: {
    enabled: boolean
    /** A text for the user that says why images are refused. */
    reason?: string
    maxImages: number
    maxImageBytes: number
    mimeTypes: string[]
  }
  voice?: { maxSeconds: number }
  models?: AgentModel[]
  /** Who answers this user's questions now. */
  selectedModelId?: string
  /** Whether the user may have the model reason before it answers, and what holds when not. */
  thinking?: { toggle?: boolean; fixed?: 'on' | 'off' }
  recommendedClientVersion?: string
  minClientVersion?: string
}

const isLimit = wholeOf({ minimum: 1 })
const hasCapabilityFields = recordOf({
  enabled: isFlag,
  allowedModes: itemsOf(isText),
  features: isPlainRecord,
  inputLimits: optionalOf(recordOf({ maxRequestBytes: isLimit, maxQuestionChars: isLimit })),
  chartScope: optionalOf(
    recordOf({ markets: itemsOf(recordOf({ idPrefixes: itemsOf(isText), intervals: itemsOf(isText) })) }),
  ),
})

/** Looks at what every question depends on. */
export function isAgentCapabilities(value: unknown): value is AgentCapabilities {
  return hasCapabilityFields(value)
}
