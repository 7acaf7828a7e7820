/**
 * Japanese labels for how current the data is; 時点 follows {time}.
 */
export default {
  asOf: '{time}時点',
  delayed: '遅延',
  fresh: 'リアルタイム',
}
