/**
 * Builds Korean copy titles; double quotes delimit the string that contains apostrophes.
 */
export default {
  forkCopy: '{title}(사본)',
  forkFromBuiltin: "'{title}' 템플릿 기반",
}
