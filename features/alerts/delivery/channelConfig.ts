// The channels that a user's new alerts start with. They follow the account.
import { create } from 'zustand'
import { persist } from 'zustand/middleware'
import { isEmailAddress, isPhoneNumber } from '#packages/core/accounts/accountFields.ts'
import type { AlertNotificationSettings } from '#packages/core/alerts/Alert.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import { registerUserStore, userStoreOptions } from '#state/persistence/userStores.ts'

/**
 * Updates, defaults and the settings of a new alert all take `smsEnabled` from here, so a stored
 * or patched value can't switch it on.
 */
const IS_SMS_AVAILABLE = false
/**
 * Matches only at the end and in either case: an address ending in `.EXAMPLE` is a placeholder,
 * one with `.example.` in the middle isn't.
 */
const PLACEHOLDER_ADDRESS = /\.example$/i

/**
 * After normalizing, a channel with an empty contact is neither enabled nor verified, and a
 * contact that isn't verified has null as its time.
 */
export interface AlertChannelConfig {
  emailEnabled: boolean
  emailAddress: string
  emailVerified: boolean
  emailVerifiedAt: number | null
  smsEnabled: boolean
  smsPhone: string
  smsVerified: boolean
  smsVerifiedAt: number | null
  webhookEnabled: boolean
  webhookUrl: string
  /** The service's handle for the secret. */
  webhookSecret: string
  updatedAt: number
}

/**
 * `merge` uses only its first argument, the stored record. That record replaces the initial state
 * as a whole, and fields that it lacks get the defaults of `normalizeAlertChannelConfig`.
 */
const channelStore = create<AlertChannelConfig>()(
  persist(() => normalizeAlertChannelConfig(undefined), {
    ...userStoreOptions<AlertChannelConfig>('alert-channel-config-storage'),
    merge: normalizeAlertChannelConfig,
  }),
)

registerUserStore(channelStore)

export function loadAlertChannelConfig(): AlertChannelConfig {
  return channelStore.getState()
}

export function updateAlertChannelConfig(patch: Partial<AlertChannelConfig>): AlertChannelConfig {
  const old = loadAlertChannelConfig()
  // Order matters: the patch overrides the old values, and the last two fields override the patch.
  // An undefined entry is dropped first, so it can't wipe out a value that is set.
  const next = { ...old, ...withoutUndefined(patch), smsEnabled: IS_SMS_AVAILABLE, updatedAt: Date.now() }
  for (const [contact, verified, verifiedAt] of [
    ['emailAddress', 'emailVerified', 'emailVerifiedAt'],
    ['smsPhone', 'smsVerified', 'smsVerifiedAt'],
  ] as const) {
    // A patch that verifies a contact also stamps it, with its own time or the present one.
    // Otherwise a changed contact loses its verification: with an address verified at 5, a patch
    // with only another address gives false here, and normalizing then turns the 5 into null.
    if (patch[verified]) next[verifiedAt] = patch[verifiedAt] ?? Date.now()
    else if (next[contact] !== old[contact]) next[verified] = false
  }
  channelStore.setState(normalizeAlertChannelConfig(next))
  // Read back from the store, so the caller sees the normalized values and not its own patch.
  return loadAlertChannelConfig()
}

/**
 * Takes anything, even undefined, and returns a complete config. It serves the initial state,
 * stored records and updates alike, so the rules between the fields are kept in one place.
 */
export function normalizeAlertChannelConfig(stored: unknown): AlertChannelConfig {
  const fields = fieldsOf(stored)
  const address = trimmedText(fields['emailAddress'])
  const emailAddress = PLACEHOLDER_ADDRESS.test(address) ? '' : address
  const smsPhone = trimmedText(fields['smsPhone'])
  // Only a real `true` counts, not 1 or a text, and only with a contact to go with it.
  const flag = (name: string, contact: string) => fields[name] === true && contact !== ''
  // Zero, negative and non-finite times become null.
  const time = (name: string) => (isFiniteNumber(fields[name]) && fields[name] > 0 ? fields[name] : null)
  // Worked out before the result, because each time is kept only if its contact is verified.
  const [emailVerified, smsVerified] = [flag('emailVerified', emailAddress), flag('smsVerified', smsPhone)]
  return {
    emailEnabled: flag('emailEnabled', emailAddress),
    emailAddress,
    emailVerified,
    emailVerifiedAt: emailVerified ? time('emailVerifiedAt') : null,
    smsEnabled: flag('smsEnabled', smsPhone),
    smsPhone,
    smsVerified,
    smsVerifiedAt: smsVerified ? time('smsVerifiedAt') : null,
    webhookEnabled: fields['webhookEnabled'] === true,
    webhookUrl: trimmedText(fields['webhookUrl']),
    webhookSecret: trimmedText(fields['webhookSecret']),
    updatedAt: time('updatedAt') ?? Date.now(),
  }
}

export function isRealEmailAddress(address: string): boolean {
  return isEmailAddress(address) && !PLACEHOLDER_ADDRESS.test(address)
}

/**
 * A user who has never set an address is offered the account's, which is verified already. No new alert starts with email,
 * not even where an earlier choice says so: the service sends none yet, and each hit would tell of a failure.
 */
export function deriveAlertChannelDefaults({
  config,
  authUserEmail,
  authUserPhone,
}: {
  config: AlertChannelConfig
  authUserEmail?: string | null
  authUserPhone?: string | null
}) {
  // `find` gives undefined for a missing or unusable address. The comparison below relies on that:
  // with no address anywhere, '' is compared with undefined, so an empty address doesn't pass as
  // verified.
  const accountEmail = [trimmedText(authUserEmail)].find(isRealEmailAddress)
  const accountPhone = [trimmedText(authUserPhone)].find(isPhoneNumber)
  // The user's own address comes first. If it is the same as the account's, it counts as verified
  // even when the config doesn't say so.
  const emailAddress = config.emailAddress || accountEmail || ''
  const smsPhone = config.smsPhone || accountPhone || ''
  return {
    emailAddress,
    smsPhone,
    emailEnabled: false,
    emailVerified: config.emailVerified || emailAddress === accountEmail,
    smsEnabled: IS_SMS_AVAILABLE,
    smsVerified: config.smsVerified || smsPhone === accountPhone,
  }
}

/**
 * Turns the config into the settings that an alert carries. Email needs the flag, a verification
 * and an address; a webhook needs the flag and a URL. The texts for both are passed on even while
 * their channel is off.
 */
export function buildAlertNotificationSettings(
  config: AlertChannelConfig,
  options: { desktopNotification: boolean; persistent?: boolean; wechatEnabled?: boolean },
): AlertNotificationSettings {
  const [emailAddress, webhookUrl] = [config.emailAddress.trim(), config.webhookUrl.trim()]
  // `options` is spread first, so the fields below win over it. A `wechatEnabled` that is
  // undefined is left out altogether.
  return withoutUndefined({
    ...options,
    persistent: options.persistent ?? false,
    emailEnabled: config.emailEnabled && config.emailVerified && emailAddress !== '',
    emailAddress,
    smsEnabled: IS_SMS_AVAILABLE,
    smsPhone: '',
    webhookEnabled: config.webhookEnabled && webhookUrl !== '',
    webhookUrl,
    webhookSecret: config.webhookSecret.trim(),
  })
}
