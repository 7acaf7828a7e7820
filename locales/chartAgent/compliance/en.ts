/**
 * English labels for how current the data is: a time, delayed or live.
 */
export default {
  asOf: 'As of {time}',
  delayed: 'Delayed',
  fresh: 'Live',
}
