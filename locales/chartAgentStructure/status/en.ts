/**
 * English status notes separating a timeframe with few bars from one not read.
 */
export default {
  limited: 'few bars',
  unread: 'Not read',
}
