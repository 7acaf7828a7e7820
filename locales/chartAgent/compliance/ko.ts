/**
 * Korean labels for how current the data is; 기준 follows {time}.
 */
export default {
  asOf: '{time} 기준',
  delayed: '지연',
  fresh: '실시간',
}
