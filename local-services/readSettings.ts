import { resolve } from 'node:path'
import type { SignInMethods } from '#packages/core/wire/identities.ts'
import { readIdentitySettings } from './operations/accounts/identities/readIdentitySettings.ts'
import { readModelSettings, type ModelSettings } from './operations/agent/model/server/ModelSettings.ts'

export const PORT_SETTINGS = {
  pagePort: { name: 'KESTRUNE_PAGE_PORT', standard: 8030 },
  dataPort: { name: 'KESTRUNE_DATA_PORT', standard: 8020 },
  devPort: { name: 'KESTRUNE_DEV_PORT', standard: 5173 },
} as const

const HIGHEST_PORT = 65_535

/** A port of 0 means any free one. */
export interface Settings {
  pagePort: number
  dataPort: number
  /** Where `npm run dev` serves the page, which may call the services too. */
  devPort: number
  /** The one folder in which the services keep what they store. */
  dataFolder: string
  pageFolder: string
  /** Opens POST /faults of the data service. */
  hasFaultRoute: boolean
  /** The language models that answer questions. */
  model: ModelSettings | undefined
  signInMethods: SignInMethods
}

type Environment = Record<string, string | undefined>

export function readSettings(environment: Environment): Settings {
  return {
    pagePort: readPort(environment, PORT_SETTINGS.pagePort),
    dataPort: readPort(environment, PORT_SETTINGS.dataPort),
    devPort: readPort(environment, PORT_SETTINGS.devPort),
    dataFolder: resolve(environment['KESTRUNE_DATA_DIR'] || '.data'),
    pageFolder: resolve('dist/page'),
    hasFaultRoute: environment['KESTRUNE_DATA_FAULTS'] === '1',
    model: readModelSettings(environment),
    signInMethods: readIdentitySettings(environment),
  }
}

function readPort(environment: Environment, { name, standard }: { name: string; standard: number }): number {
  const text = environment[name]?.trim() || String(standard)
  if (/^\d+$/.test(text) && Number(text) <= HIGHEST_PORT) return Number(text)
  throw new Error(`${name} must be a port from 0 to ${HIGHEST_PORT}, not ${JSON.stringify(text)}.`)
}
