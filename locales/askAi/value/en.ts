/**
 * English words and fragments for values inside longer texts. `remainingHolding` brings its own
 * leading comma, so it attaches straight to what precedes it. With 5 shown of 12,
 * `holdingsTruncated` starts "5 of 12:".
 */
export default {
  openingLot: 'the opening position',
  divergence: {
    classic: { bull: 'bullish divergence', bear: 'bearish divergence' },
    hidden: { bull: 'hidden bullish divergence', bear: 'hidden bearish divergence' },
    confirmed: 'confirmed',
    forming: 'still forming',
  },
  bias: {
    long: 'up',
    short: 'down',
  },
  noParameters: 'no parameters',
  thisScript: 'this script',
  long: 'long',
  short: 'short',
  itemSeparator: ', ',
  stillHolding: 'still held',
  remainingHolding: ', {qty} still held',
  holdingWithCurrency: '{name} ({currency})',
  holdingsTruncated: '{shown} of {total}: {list}',
}
