/**
 * Names the development environment in Simplified Chinese, as a bare word without punctuation.
 */
export default {
  devEnvironment: '开发',
}
