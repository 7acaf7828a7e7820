/**
 * Alert notification wording plus reasons a delivery channel cannot be used. The cond entries fill
 * {condition} in body, so 100 and 101 with condAbove give "rose to 100, at 101". Under fill, long
 * and short give the order's direction: a long exit buys back, a short exit sells.
 */
export default {
  notifier: {
    title: 'Alert',
    body: '{name} {condition} {threshold}, at {value}',
    bodyOfRule: '{name} · {rule}, at {value}',
    condAbove: 'rose to',
    condBelow: 'fell to',
    condCross: 'crossed',
    fill: {
      strategy_entry: { long: 'Entry: buy', short: 'Entry: sell short' },
      strategy_exit: { long: 'Exit: buy back', short: 'Exit: sell' },
    },
    desktopDisabled: 'System notifications are off in the settings',
    desktopUnsupported: 'This browser has no system notifications',
    desktopPermissionDenied: 'Notifications are not allowed',
    emailNotSent: 'This service sends no email',
    webhookUrlEmpty: "Enter the webhook's address",
    webhookInvalidUrl: 'Enter an https:// or http:// address without a user name',
    webhookPrivateHost: 'A webhook needs a public address, not a local or private one',
    webhookTimedOut: 'The receiver did not answer in time',
    webhookSecretLost: 'The signing secret can no longer be read. Enter it again.',
  },
}
