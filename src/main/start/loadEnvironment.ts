// Imported first, because other modules read their settings from the environment while they load.
import { existsSync } from 'node:fs'

// What is set already keeps its value.
if (existsSync('.env')) process.loadEnvFile('.env')
