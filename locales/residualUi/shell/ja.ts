/**
 * Names the development environment in Japanese, as a bare word without punctuation.
 */
export default {
  devEnvironment: '開発',
}
