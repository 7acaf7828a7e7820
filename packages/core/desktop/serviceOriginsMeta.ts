/**
 * The name of the `meta` element by which the desktop host tells its pages where the services are. Its content is the
 * operations origin, a blank, and the data origin.
 */
export const SERVICE_ORIGINS_META = 'kestrune-service-origins'
