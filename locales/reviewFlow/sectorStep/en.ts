export default {
  flow: {
    netIn: 'net inflow',
    netOut: 'net outflow',
  },
}
