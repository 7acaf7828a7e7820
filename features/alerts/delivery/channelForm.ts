// The state of the form in which a user chooses where an alert is delivered.
import { useEffect, useReducer } from 'react'
import { t } from '#app/i18n/i18n.ts'
import { notify, queuedToast } from '#app/kit/toast/notify.ts'
import { alertsApi } from '#features/alerts/rules/alertsApi.ts'
import type { AlertNotificationSettings } from '#packages/core/alerts/Alert.ts'
import { isPrivateHost, parseWebhookUrl } from '#packages/core/alerts/webhookAddress.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { assertAuthOperationCurrent, joinAuthOperation } from '#services/auth/credentials.ts'
import {
  deriveAlertChannelDefaults,
  loadAlertChannelConfig,
  normalizeAlertChannelConfig,
  updateAlertChannelConfig,
  type AlertChannelConfig,
} from './channelConfig.ts'

export interface AlertChannelFormState extends Pick<
  AlertChannelConfig,
  'emailEnabled' | 'emailAddress' | 'emailVerified' | 'webhookEnabled' | 'webhookUrl' | 'webhookSecret'
> {
  /** What the user has typed in place of the secret that `webhookSecret` stands for. It is never stored. */
  typedSecret: string
  emailCode: string
  /** The seconds left until another code may be requested. */
  emailCodeCountdown: number
  desktopNotification: boolean
  persistent: boolean
  wechatEnabled?: boolean
  feedback?: { tone: 'success' | 'warning' | 'error'; text: string }
}

type SetField = {
  [Field in keyof AlertChannelFormState]-?: { type: 'SET_FIELD'; field: Field; value: AlertChannelFormState[Field] }
}[keyof AlertChannelFormState]

type AlertChannelFormAction =
  | SetField
  | { type: 'SET_FEEDBACK'; feedback: AlertChannelFormState['feedback'] }
  | { type: 'START_COUNTDOWN'; seconds: number }
  | { type: 'TICK_COUNTDOWN' }

export type AlertChannelSettings = ReturnType<typeof useAlertChannelSettings>

export function alertChannelFormReducer(
  state: AlertChannelFormState,
  action: AlertChannelFormAction,
): AlertChannelFormState {
  switch (action.type) {
    case 'SET_FIELD':
      return { ...state, [action.field]: action.value }
    case 'SET_FEEDBACK':
      return { ...state, feedback: action.feedback }
    case 'START_COUNTDOWN':
      return { ...state, emailCodeCountdown: action.seconds }
    case 'TICK_COUNTDOWN':
      return { ...state, emailCodeCountdown: Math.max(0, state.emailCodeCountdown - 1) }
  }
}

/** The form of a new alert starts from the user's last choice. That of an edited one starts from `own`, and keeps to it. */
export function useAlertChannelSettings(own?: AlertNotificationSettings) {
  const [form, dispatch] = useReducer(alertChannelFormReducer, own, initialForm)
  useEffect(() => {
    const timer = form.emailCodeCountdown > 0 ? setTimeout(dispatch, 1000, { type: 'TICK_COUNTDOWN' }) : undefined
    return () => clearTimeout(timer)
  }, [form.emailCodeCountdown])

  /** Resolves to the channels of the alert. */
  async function persistChannelConfig(): Promise<AlertChannelConfig> {
    const { emailEnabled, emailAddress, emailVerified, webhookEnabled, webhookUrl } = form
    const webhookSecret = await sealTypedSecret(form.typedSecret, form.webhookSecret)
    const channels = { emailEnabled, emailAddress, emailVerified, webhookEnabled, webhookUrl, webhookSecret }
    return own ? normalizeAlertChannelConfig(channels) : updateAlertChannelConfig(channels)
  }

  return { form, dispatch, persistChannelConfig }
}

/** It stands beside its field as well. */
export function channelProblem(form: AlertChannelFormState): string | undefined {
  const ofWebhook = form.webhookEnabled ? validateWebhookUrl(form.webhookUrl) : undefined
  return ofWebhook ?? (form.emailEnabled && !form.emailVerified ? t('alertsPanel.emailUnverified') : undefined)
}

/** Returns the text to show, or undefined for an acceptable address. */
export function validateWebhookUrl(address: string): string | undefined {
  if (!address.trim()) return t('platformUi.alerts.notifier.webhookUrlEmpty')
  const url = parseWebhookUrl(address.trim())
  if (!url) return t('platformUi.alerts.notifier.webhookInvalidUrl')
  return isPrivateHost(url.hostname) ? t('platformUi.alerts.notifier.webhookPrivateHost') : undefined
}

/** Returns the handle of the typed secret, or the present handle when nothing was typed. */
export async function sealTypedSecret(typed: string, handle: string): Promise<string> {
  if (!typed.trim()) return handle
  const operation = joinAuthOperation('sealAlertSecret')
  const sealed = await alertsApi.sealSecret(typed.trim())
  assertAuthOperationCurrent(operation)
  return sealed
}

/** A session that has ended has its own notice. */
export function showAlertApiError(error: unknown): void {
  const { status, isNetworkError } = error instanceof HttpError ? error : { status: 0, isNetworkError: false }
  if (status === 401) return
  if (status === 429) notify.warning(t('accountUi.common.apiError.tooManyRequests'))
  else if (status >= 500) notify.error(t('accountUi.common.apiError.serverError'))
  else if (isNetworkError) notify.error(t('accountUi.common.apiError.networkFailed'))
  // That the account is full is told already, whatever the request was.
  else queuedToast.error((error instanceof Error && error.message) || t('accountUi.common.apiError.generic'))
}

export function isVerifiedAddress(address: string): boolean {
  const { emailAddress, emailVerified } = channelDefaults()
  return (
    address !== '' && ((emailVerified && address === emailAddress) || address === useAuthStore.getState().user?.email)
  )
}

function channelDefaults() {
  const { user } = useAuthStore.getState()
  const config = loadAlertChannelConfig()
  return {
    ...config,
    ...deriveAlertChannelDefaults({ config, authUserEmail: user?.email, authUserPhone: user?.phone }),
  }
}

function initialForm(own: AlertNotificationSettings | undefined): AlertChannelFormState {
  const blank = { typedSecret: '', emailCode: '', emailCodeCountdown: 0 }
  if (!own) return { ...channelDefaults(), ...blank, desktopNotification: true, persistent: false }
  return { ...own, ...blank, emailVerified: own.emailEnabled || isVerifiedAddress(own.emailAddress) }
}
