/**
 * English opening auction labels; auctionAmount is traded value, while auctionTurnover is a rate.
 */
export default {
  auctionStrip: 'Opening call auction',
  auctionTitle: 'Auction',
  auctionPrice: 'Price',
  auctionChange: 'Change',
  auctionVolume: 'Volume',
  auctionAmount: 'Turnover',
  auctionVolumeRatio: 'Vol ratio',
  auctionTurnover: 'Turnover rate',
}
