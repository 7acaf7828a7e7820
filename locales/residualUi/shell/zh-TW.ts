/**
 * Names the development environment in Traditional Chinese, as a bare word without punctuation.
 */
export default {
  devEnvironment: '開發',
}
