/*
 * Calls `readsWell` for the toolbar and adds nothing of its own.
 */
import { readsWell } from './readsWell.ts'

readsWell('toolbar')
