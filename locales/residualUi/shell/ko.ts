/**
 * Names the development environment in Korean, as a bare word without punctuation.
 */
export default {
  devEnvironment: '개발',
}
