/*
 * Examines a training round from question to end, then the hub.
 */
import { readsWell } from './readsWell.ts'

readsWell('training')
