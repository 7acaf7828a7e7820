export default {
  retry: '再試行',
}
