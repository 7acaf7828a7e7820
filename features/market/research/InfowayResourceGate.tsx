/*
 * Decides what a research panel shows in place of its data, or before it. One function ranks the
 * reasons to hold a panel back, and both wrappers ask it first: one then renders its ready
 * children, the other goes on through the state of a loaded resource and hands the data to a
 * render function. The remaining components word a failed load, stale data and the source of the
 * figures.
 */
import type { ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { LoginToViewState } from '#features/account/LoginToViewState.tsx'
import { FundamentalLoading } from '#features/market/panelParts.tsx'
import { isBusyOrRateLimited, type ResearchResource } from './useResearchResource.ts'

interface GateProps {
  /** The data service can serve the panel for this instrument. */
  enabled: boolean
  notOpened: ReactNode
  loggedIn?: boolean
  /** Shown where the instrument or its market does not apply. */
  unsupported?: ReactNode
  /** Says so to guests too. */
  unsupportedFirst?: boolean
}

interface ViewProps<Data> extends GateProps {
  resource: Pick<ResearchResource<Data>, 'data' | 'loading' | 'error'>
  loadingLabel: string
  errorNode: ReactNode
  emptyNode: ReactNode
  children: (data: Data) => ReactNode
}

/**
 * The order ranks the reasons: a service that is not enabled comes before an unsupported
 * instrument, and that before the missing login. A guest sees the unsupported node only with
 * unsupportedFirst, and otherwise the login prompt. Undefined means that the panel may show.
 */
export function resolveGateNode({ enabled, notOpened, loggedIn = true, unsupported, unsupportedFirst }: GateProps) {
  if (!enabled) return notOpened
  if (unsupported && (unsupportedFirst || loggedIn)) return unsupported
  return loggedIn ? undefined : <LoginToViewState />
}

export function InfowayResourceGate({ children, ...gate }: GateProps & { children: ReactNode }) {
  return resolveGateNode(gate) ?? children
}

/** Data stays on screen while it loads again. */
export function InfowayResourceView<Data>(props: ViewProps<Data>) {
  const { resource, loadingLabel, errorNode, emptyNode, children } = props
  const gate = resolveGateNode(props)
  if (gate) return gate
  // Tested before loading and error, so a reload that is running or has failed leaves the earlier
  // figures in place.
  if (resource.data !== undefined) return children(resource.data)
  if (resource.loading) return <FundamentalLoading label={loadingLabel} />
  return resource.error === undefined ? emptyNode : errorNode
}

const ERROR_KEYS = {
  market: 'marketIntel.infoway.marketIntelLoadFailed',
  security: 'marketIntel.infoway.securityIntelLoadFailed',
  calendar: 'marketIntel.fundamental.marketProfile.unavailable',
  any: 'marketIntel.common.loadFailed',
}

interface ResearchLoadErrorProps {
  error: unknown
  retry: () => void
  kind?: keyof typeof ERROR_KEYS
  /** The failure's own words. */
  detail?: string
}

export function ResearchLoadError({ error, retry, kind = 'any', detail }: ResearchLoadErrorProps) {
  const { t } = useI18n()
  // A busy or rate-limited source gets its own message, whatever the kind.
  const key = isBusyOrRateLimited(error) ? 'marketIntel.common.dataSourceBusy' : ERROR_KEYS[kind]
  return <ErrorState message={t(key)} detail={detail} onRetry={retry} />
}

export function StaleDataBadge({ stale }: { stale: boolean }) {
  const { t } = useI18n()
  return stale && <p className="market-note">{t('marketIntel.common.dataStale')}</p>
}

/** Says of whom the figures are, and whether some are missing. */
export function ResearchSourceFootnote({ partial = false }: { partial?: boolean }) {
  const { t } = useI18n()
  return <p className="market-note">{t(`marketIntel.infoway.${partial ? 'sourcePartial' : 'source'}`)}</p>
}
