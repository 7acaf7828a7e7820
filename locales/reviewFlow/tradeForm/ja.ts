export default {
  kind: {
    opening: '期首残高',
  },
  side: {
    increase: '数量の増加',
    decrease: '数量の減少',
  },
}
