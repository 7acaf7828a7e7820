import { Component, type ComponentType, type ErrorInfo, type ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { getErrorReporter, toError } from '#services/reporting/reporterSlot.ts'

export interface PaneFailureProps {
  message: string
  onRetry: () => void
}

interface PaneErrorBoundaryProps {
  /** Names the part in the log and in the report. */
  pane: string
  message?: string | undefined
  /** Stands in for the part, as `RetryButton` does where there is room for no more. */
  Failure?: ComponentType<PaneFailureProps> | undefined
  /** A part that has failed starts anew when it is shown again. */
  isShown?: boolean
  children: ReactNode
}

interface DescribedProps {
  as: ComponentType<PaneFailureProps>
  message: string | undefined
  onRetry: () => void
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
    const { message, Failure = PaneFailure } = this.props
    return <Described as={Failure} message={message} onRetry={() => this.setState({ hasFailed: false })} />
  }
}

function Described({ as: Failure, message, onRetry }: DescribedProps) {
  const { t } = useI18n()
  return <Failure message={message ?? t('shellUi.mainLayout.paneFailed')} onRetry={onRetry} />
}

function PaneFailure(props: PaneFailureProps) {
  return <ErrorState {...props} />
}
