/*
 * Examines the menus, agent, lessons and holdings, without limiting bars.
 */
import { readsWell } from './readsWell.ts'

readsWell('panels')
