import { Component, type ErrorInfo, type ReactNode } from 'react'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { getErrorReporter, toError } from '#services/reporting/reporterSlot.ts'
import { RecoveryScreen } from './RecoveryScreen.tsx'

interface ErrorBoundaryProps {
  children?: ReactNode
  /** Shown in place of the recovery screen. Null shows nothing. */
  fallback?: ReactNode
  onError?: (error: Error, errorInfo: ErrorInfo) => void
  /** Says in the report which part has failed. */
  reportAs?: { source: string; [detail: string]: string }
}

interface ErrorBoundaryState {
  error: Error | null
  errorInfo: ErrorInfo | null
}

const HEALTHY: ErrorBoundaryState = { error: null, errorInfo: null }

const log = createLogger('ErrorBoundary')

/** Reports a failure in rendering its children, and keeps it from taking the rest of the page down. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, ErrorBoundaryState> {
  override state = HEALTHY

  static getDerivedStateFromError(thrown: unknown): Partial<ErrorBoundaryState> {
    return { error: toError(thrown) }
  }

  override componentDidCatch(thrown: unknown, errorInfo: ErrorInfo): void {
    const error = toError(thrown)
    log.error('Caught error:', error, errorInfo)
    this.setState({ errorInfo })
    const componentStack = errorInfo.componentStack ?? undefined
    getErrorReporter().captureException(error, {
      source: 'ErrorBoundary',
      ...this.props.reportAs,
      componentStack,
    })
    try {
      this.props.onError?.(error, errorInfo)
    } catch (failure) {
      log.warn('ErrorBoundary onError callback failed:', failure)
    }
  }

  override render(): ReactNode {
    const { children, fallback } = this.props
    const { error, errorInfo } = this.state
    if (!error) return children
    if (fallback !== undefined) return fallback
    return <RecoveryScreen error={error} errorInfo={errorInfo} onRetry={() => this.setState(HEALTHY)} />
  }
}
