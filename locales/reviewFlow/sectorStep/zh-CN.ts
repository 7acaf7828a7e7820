export default {
  flow: {
    netIn: '净流入',
    netOut: '净流出',
  },
}
