/**
 * Korean retry and back labels, neutral so that different screens can share them.
 */
export default {
  retry: '다시 시도',
  back: '뒤로',
}
