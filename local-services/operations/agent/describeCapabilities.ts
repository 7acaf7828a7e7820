import type { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import type { AgentCapabilities, AgentChartScope } from '#packages/core/agent/AgentCapabilities.ts'
import { DEFAULT_INPUT_LIMITS } from '#packages/core/agent/contract.ts'
import { BAR_INTERVALS } from '#packages/core/wire/bars.ts'
import { ALLOWED_MODES } from './readTurnRequest.ts'

/** What the agent can do now. A feature that is built turns its flag on here; an absent one is off. */
export function describeCapabilities(catalogue: Catalogue, consent: AgentCapabilities['consent']): AgentCapabilities {
  return {
    enabled: true,
    allowedModes: ALLOWED_MODES,
    features: { entries: true, replayCutoff: true, chartScope: true },
    inputLimits: DEFAULT_INPUT_LIMITS,
    chartScope: scopeOf(catalogue),
    consent,
    imageInput: { enabled: false, maxImages: 0, maxImageBytes: 0, mimeTypes: [] },
  }
}

/** Every market of the catalogue has bars of every served timeframe. */
function scopeOf(catalogue: Catalogue): AgentChartScope {
  const idPrefixes = new Set(catalogue.instruments.map(({ instrumentId }) => instrumentId.replace(/[^.]*$/, '')))
  return { markets: [{ idPrefixes: [...idPrefixes], intervals: ['intraday', ...BAR_INTERVALS] }] }
}
