export default {
  flow: {
    netIn: '순유입',
    netOut: '순유출',
  },
}
