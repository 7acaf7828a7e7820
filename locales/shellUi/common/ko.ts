export default {
  retry: '다시 시도',
}
