/** Where the page and the services are without a setting. `local-services/readSettings.ts` has the same. */
export const DEFAULT_PORTS = { dev: 5173, page: 8030, data: 8020 }
