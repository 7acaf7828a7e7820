export default {
  openingLot: 'the opening position',
  itemSeparator: ', ',
  stillHolding: 'still held',
  remainingHolding: ', {qty} still held',
  holdingWithCurrency: '{name} ({currency})',
  holdingsTruncated: '{shown} of {total}: {list}',
}
