/** The origin under which the services know a desktop window. Its page has none that another program couldn't have. */
export const DESKTOP_CORS_BRIDGE_ORIGIN = 'kestrune://desktop'

/** The `meta` element in which the desktop host tells its pages where the services are. */
export const SERVICE_ORIGINS_META = 'kestrune-service-origins'

export interface ServiceOrigins {
  operations: string
  data: string
}

export function writeServiceOrigins({ operations, data }: ServiceOrigins): string {
  return `${operations} ${data}`
}

/** Undefined for a page that no desktop host has loaded. */
export function readServiceOrigins(content: string | null | undefined): ServiceOrigins | undefined {
  const [operations, data] = (content ?? '').split(' ')
  return operations && data ? { operations, data } : undefined
}
