/*
 * Collects what is to be pictured: the plain pages found in the text of the route file, and the
 * scenes exported by the files in `scenes/`. Both become one record of scenes by name, in which
 * each scene without an account gets a viewer by asking the web app's own access rule. The filter
 * on names and paths comes last, so even a narrow run loads every scene file and reports those
 * that fail.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { runnerImport } from 'vite'
import { createDemoService } from '../../service/app.ts'
import type { Scene, Scenes } from './scene.ts'
import { signIn } from './sign-in.ts'

/** Who looks at a page: the first of these who may open it. */
const ACCOUNTS = ['user', 'client', 'agent', 'partner', 'platform'] as const

/**
 * A scene ready to be pictured: its name is unique within the plan, and its viewer is settled.
 */
export interface PlannedScene extends Scene {
  name: string
  as: NonNullable<Scene['as']>
}

interface Access {
  canOpenPage: (path: string, user: unknown) => boolean
}

/** Every page without parameters as it opens, and the scenes of all domains. */
export async function planScenes(root: string, wanted: readonly string[]): Promise<PlannedScene[]> {
  const { canOpenPage } = await load<Access>(`${root}web/src/app/routing/access.ts`)
  const service = createDemoService()
  const logins = await Promise.all(ACCOUNTS.map((account) => signIn(service, account)))
  // The query is cut off before the access rule is asked. If no account may open the path,
  // `findIndex` gives -1, the lookup gives undefined and the viewer is `nobody`.
  const viewerOf = (address: string) => {
    const [path = ''] = address.split('?')
    return ACCOUNTS[logins.findIndex(({ user }) => canOpenPage(path, user))] ?? 'nobody'
  }

  // Scenes are spread after plain pages, so a scene with the same name replaces the page.
  return Object.entries({ ...plainPages(root), ...(await loadScenes(root)) })
    .map(([name, scene]) => ({ ...scene, name, as: scene.as ?? viewerOf(scene.path) }))
    .filter(
      ({ name, path }) =>
        wanted.length === 0 || wanted.some((part) => name.includes(part) || path.includes(part)),
    )
}

function plainPages(root: string): Scenes {
  const routes = readFileSync(`${root}web/src/app/AppRoutes.tsx`, 'utf8')
  // Takes only literal paths that start with a slash and hold no colon, which leaves out those
  // with parameters. `/generation/topics` is named `generation-topics`, and `/` is named `home`.
  const paths = [...routes.matchAll(/path="(\/[^":]*)"/gu)].map(([, path = '']) => path)
  return Object.fromEntries(
    paths.map((path) => [path.slice(1).replaceAll('/', '-') || 'home', { path }]),
  )
}

/**
 * Names join file and key: `fleet` in `accounts.ts` becomes `accounts-fleet`. A file that can't be
 * loaded adds no scenes and marks the run as failed.
 */
async function loadScenes(root: string): Promise<Scenes> {
  const folder = `${root}tools/screens/scenes/`
  const all: Scenes = {}
  for (const file of readdirSync(folder)) {
    try {
      const { scenes } = await load<{ scenes: Scenes }>(folder + file)
      for (const [key, scene] of Object.entries(scenes)) {
        all[`${file.replace(/\.ts$/u, '')}-${key}`] = scene
      }
    } catch (error) {
      // The other domains can still be looked at.
      console.error(`scenes/${file}: ${String(error)}`)
      process.exitCode = 1
    }
  }
  return all
}

/**
 * The type argument is the caller's word for what the file exports; nothing checks it at run time.
 */
async function load<Module>(file: string): Promise<Module> {
  return (await runnerImport<Module>(file)).module
}
