/** The settings flag that switches each delivery channel on. */
export const DELIVERY_CHANNEL_FLAGS = {
  email: 'notifyEmail',
  sms: 'notifySMS',
  webhook: 'webhookEnabled',
  wechat: 'notifyWechat',
} as const

export const DELIVERY_FAILED_REASON = 'delivery_failed'

/** Whether the service has stopped an alert because no channel could deliver it. */
export function isDeliveryFailedStop(rule: { enabled?: boolean; status?: string; statusReason?: string }): boolean {
  return !rule.enabled && rule.status === 'stopped' && rule.statusReason === DELIVERY_FAILED_REASON
}
