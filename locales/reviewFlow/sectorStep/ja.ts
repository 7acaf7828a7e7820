export default {
  flow: {
    netIn: '純流入',
    netOut: '純流出',
  },
}
