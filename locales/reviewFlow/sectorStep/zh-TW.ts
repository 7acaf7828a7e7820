export default {
  flow: {
    netIn: '淨流入',
    netOut: '淨流出',
  },
}
