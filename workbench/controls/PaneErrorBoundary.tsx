import { RotateCw } from 'lucide-react'
import { Component, type ErrorInfo, type ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { getErrorReporter, toError } from '#services/reporting/reporterSlot.ts'

interface PaneErrorBoundaryProps {
  /** Names the part in the log and in the report. */
  pane: string
  message?: string | undefined
  /** In a bar there is room only for the button that tries again. */
  isInline?: boolean
  /** A part that has failed starts anew when it is shown again. */
  isShown?: boolean
  children: ReactNode
}

interface PaneState {
  hasFailed: boolean
  isShown: boolean | undefined
}

const log = createLogger('PaneErrorBoundary')

/** Keeps the failure of one pane, menu or control from taking the workbench with it. */
export class PaneErrorBoundary extends Component<PaneErrorBoundaryProps, PaneState> {
  override state: PaneState = { hasFailed: false, isShown: undefined }

  static getDerivedStateFromProps({ isShown }: PaneErrorBoundaryProps, state: PaneState): PaneState | null {
    return isShown === state.isShown ? null : { isShown, hasFailed: state.hasFailed && !isShown }
  }

  static getDerivedStateFromError() {
    return { hasFailed: true }
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo): void {
    const { pane } = this.props
    log.error(`The pane "${pane}" failed.`, error, componentStack)
    getErrorReporter().captureException(toError(error), {
      source: 'PaneErrorBoundary',
      pane,
      componentStack: componentStack ?? undefined,
    })
  }

  override render() {
    if (!this.state.hasFailed) return this.props.children
    return <Failure {...this.props} onRetry={() => this.setState({ hasFailed: false })} />
  }
}

function Failure({ message, isInline, onRetry }: PaneErrorBoundaryProps & { onRetry: () => void }) {
  const { t } = useI18n()
  const text = message ?? t('shellUi.mainLayout.paneFailed')
  if (!isInline) return <ErrorState className="pane-failure" message={text} onRetry={onRetry} />
  return (
    <Tooltip content={text}>
      <IconButton
        size="sm"
        aria-label={t('common.retry')}
        icon={<Icon icon={RotateCw} size="sm" />}
        onClick={onRetry}
      />
    </Tooltip>
  )
}
