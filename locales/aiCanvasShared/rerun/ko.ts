/**
 * Korean label for running again; the `run` group has the plain 실행.
 */
export default {
  label: '다시 실행',
}
