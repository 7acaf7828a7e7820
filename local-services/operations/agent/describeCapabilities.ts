import type { Language } from '#local-services/operations/api/languages.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import type { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import type { AgentCapabilities, AgentChartScope } from '#packages/core/agent/AgentCapabilities.ts'
import { BUILT_IN_MODEL_ID, DEFAULT_INPUT_LIMITS, MAX_VOICE_SECONDS } from '#packages/core/agent/contract.ts'
import { BAR_INTERVALS } from '#packages/core/wire/bars.ts'
import type { Agent } from './Agent.ts'

/** Written into the code by the build. */
declare const KESTRUNE_VERSION: string

/**
 * The first page whose questions the service understands. Raise it only with a change that older pages can't follow: a
 * page that was opened before it can't ask any more until it is reloaded.
 */
const OLDEST_CLIENT_VERSION = '3.2.39'

interface Asking {
  catalogue: Catalogue
  /** The user's own. */
  docs: Documents
  language: Language
}

/** What the agent can do now. A feature that is built turns its flag on here; an absent one is off. */
export function describeCapabilities(agent: Agent, { catalogue, docs, language }: Asking): AgentCapabilities {
  const models = agent.models.describe(docs)
  const consent = agent.consent.describe(docs)
  return {
    enabled: true,
    allowedModes: agent.models.modes,
    features: {
      entries: true,
      replayCutoff: true,
      chartScope: true,
      answerBlocks: true,
      modelSelection: true,
      projects: true,
      entryConversations: true,
      memberData: true,
      indicatorActions: true,
      multiChart: true,
      chartDisplay: true,
      structureAnalysis: true,
      structureTimeframes: true,
      stockScreen: true,
    },
    inputLimits: DEFAULT_INPUT_LIMITS,
    chartScope: scopeOf(catalogue),
    ...models,
    consent: { ...consent, required: consent.required && models.selectedModelId !== BUILT_IN_MODEL_ID },
    recommendedClientVersion: KESTRUNE_VERSION,
    minClientVersion: OLDEST_CLIENT_VERSION,
    ...(agent.models.hearsSpeech && { voice: { maxSeconds: MAX_VOICE_SECONDS } }),
    imageInput: agent.models.describeImageInput(language),
  }
}

/** Every market of the catalogue has bars of every served timeframe. */
function scopeOf(catalogue: Catalogue): AgentChartScope {
  const idPrefixes = new Set(catalogue.instruments.map(({ instrumentId }) => instrumentId.replace(/[^.]*$/, '')))
  return { markets: [{ idPrefixes: [...idPrefixes], intervals: ['intraday', ...BAR_INTERVALS] }] }
}
