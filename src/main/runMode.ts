/** A development run loads its pages from the development server. It is independent of whether the host is packaged. */
export function isDevelopmentMode(environment = process.env, argv = process.argv): boolean {
  return environment['NODE_ENV'] === 'development' || argv.includes('--dev')
}
