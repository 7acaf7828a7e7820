/**
 * English texts for a holding seen in the last screenshot, with its quantity and cost.
 */
export default {
  fromShot: 'In the last screenshot',
  last: '{quantity} at {cost}',
}
