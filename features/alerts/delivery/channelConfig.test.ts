/*
 * Checks that verification stays tied to its address when the channel config is updated, and which
 * account address is offered as a default.
 */
import { expect, test } from 'vitest'
import {
  deriveAlertChannelDefaults,
  loadAlertChannelConfig,
  updateAlertChannelConfig as update,
} from './channelConfig.ts'

test('a verification belongs to its address, and SMS stays off', () => {
  update({ emailAddress: 'a@b.org', emailEnabled: true, emailVerified: true, emailVerifiedAt: 5 })
  // A patch that leaves the address alone keeps both the flag and its time.
  expect(update({ webhookUrl: 'https://b.org' })).toMatchObject({ emailVerified: true, emailVerifiedAt: 5 })
  expect(update({ emailAddress: 'c@b.org' })).toMatchObject({
    emailEnabled: true,
    emailVerified: false,
    emailVerifiedAt: null,
  })
  // The placeholder address is emptied, and an empty address can be neither enabled nor verified,
  // whatever the patch says.
  expect(update({ emailAddress: 'c@b.example', emailVerified: true })).toMatchObject({
    emailAddress: '',
    emailEnabled: false,
    emailVerified: false,
  })
  expect(update({ smsPhone: '13800138000', smsEnabled: true }).smsEnabled).toBe(false)
})

test.each([
  ['me@b.org', true],
  ['me@kestrune.example', false],
])("the account's address %s is offered: %s", (authUserEmail, isOffered) => {
  const defaults = deriveAlertChannelDefaults({ config: loadAlertChannelConfig(), authUserEmail })
  expect(defaults).toMatchObject({ emailAddress: isOffered ? authUserEmail : '', emailVerified: isOffered })
})
