export default {
  link: {
    failed: 'WeChat could not be linked. Please try again.',
  },
}
