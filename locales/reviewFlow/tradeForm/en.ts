export default {
  kind: {
    opening: 'Opening position',
  },
  side: {
    increase: 'Units added',
    decrease: 'Units removed',
  },
}
