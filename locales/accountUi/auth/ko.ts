export default {
  link: {
    failed: 'WeChat을 연결하지 못했습니다. 다시 시도하세요.',
  },
}
