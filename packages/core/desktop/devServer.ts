export const DEV_SERVER_PORT = 5173

/** In development the desktop host loads its pages from here, and trusts pages of this origin. */
export const DEV_SERVER_URL = `http://localhost:${DEV_SERVER_PORT}`
