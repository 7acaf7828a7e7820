export const DEV_SERVER_PORT = 5173

/**
 * In development the desktop host loads its pages from here, and trusts pages of this origin. The development server
 * redirects "localhost" to this address, and a window refuses redirects to another origin.
 */
export const DEV_SERVER_URL = `http://127.0.0.1:${DEV_SERVER_PORT}`
