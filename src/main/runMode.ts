/** A development run loads its pages from the development server. It is independent of whether the host is packaged. */
export function isDevelopmentMode(environment = process.env, argv = process.argv): boolean {
  return environment['NODE_ENV'] === 'development' || argv.includes('--dev')
}

/**
 * For the `detached` option of the processes that the host needs to its end. A terminal sends Ctrl+C to its whole process
 * group, and without the browser and the services no page could ask its user, or save. On Windows a detached process
 * would open a console of its own.
 */
export const HAS_OWN_PROCESS_GROUP = process.platform !== 'win32'
