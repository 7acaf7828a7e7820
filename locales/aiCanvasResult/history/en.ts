/**
 * English run history text; an older result shows its day and a way to the latest.
 */
export default {
  label: 'Earlier runs',
  option: '{day} close · {time}',
  latest: 'Latest',
  older: 'This is the result of {day}',
  toLatest: 'See the latest',
  this: 'The run on screen',
}
