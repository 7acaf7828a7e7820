export default {
  quality: {
    partial: 'Some of the data is missing',
    warming: 'More data is on its way',
    stale: 'Older data is shown',
  },
}
