/*
 * Plans the wanted scenes, turns each into one shot for every size and theme, and has several
 * cameras in a single browser work through them as one queue. The services come first because the
 * server needs their handler, and the browser starts only once the server's address is known.
 * Shutting down runs the other way round, also when a shot throws. Problems of a page go to the
 * error output and set the exit code, while the remaining shots go on.
 */
import { mkdirSync, rmSync } from 'node:fs'
import { basename } from 'node:path'
import { chromium } from 'playwright-core'
import { Camera, type CameraOptions, type Shot } from './camera.ts'
import { serveConsole } from './console-server.ts'
import { planScenes, type PlannedScene } from './plan.ts'
import { SceneServices } from './scene-services.ts'

const SIZES = [
  { width: 1440, height: 960 },
  { width: 900, height: 600 },
]
const THEMES = ['dark', 'light']
/**
 * How many workers share the queue. With fewer shots than this, the surplus workers open a camera,
 * find nothing waiting and end.
 */
const CAMERAS = 4

interface PictureOptions {
  /**
   * Paths are appended to it without a separator, so it must end in a slash.
   */
  root: string
  /** An empty folder for the console's build. */
  buildFolder: string
  browserPath: string
  /** Parts of paths or names; none means everything. */
  wanted: readonly string[]
}

/** Pictures the wanted scenes. Errors of a page and scenes that fail are printed, and fail the run. */
export async function takePictures(options: PictureOptions): Promise<void> {
  const { root, buildFolder, browserPath, wanted } = options
  const started = Date.now()
  const scenes = await planScenes(root, wanted)
  if (scenes.length === 0) throw new Error(`No page or scene matches ${wanted.join(', ')}`)

  const folder = `${root}.cache/screens/`
  // Only a full run empties the folder. A run for some scenes keeps the pictures of the others.
  if (wanted.length === 0) rmSync(folder, { recursive: true, force: true })
  mkdirSync(folder, { recursive: true })
  const shots = scenes.flatMap((scene) => shotsOf(scene, folder))

  const services = new SceneServices()
  const server = await serveConsole({ root, buildFolder, answer: services.answer })
  try {
    // The server listens on port 0, so its real port is known only from the resolved address.
    // Without one, `new URL('')` throws and the server is still closed.
    const origin = new URL(server.resolvedUrls?.local[0] ?? '').origin
    const browser = await chromium.launch({
      executablePath: browserPath,
      ignoreDefaultArgs: ['--hide-scrollbars'],
    })
    await shoot(shots, { browser, services, origin }).finally(() => browser.close())
  } finally {
    await server.close()
  }
  const seconds = Math.round((Date.now() - started) / 1000)
  console.log(scenes.map(({ name }) => name).join(' '))
  console.log(`${shots.length} pictures in ${folder}, ${seconds} s`)
}

function shotsOf(scene: PlannedScene, folder: string): Shot[] {
  // Two sizes by two themes make four shots a scene: `accounts-fleet` gives
  // `accounts-fleet-1440-dark.png`, then `-1440-light`, `-900-dark` and `-900-light`.
  return SIZES.flatMap((size) =>
    THEMES.map((theme) => ({
      scene,
      size,
      theme,
      file: `${folder}${scene.name}-${size.width}-${theme}.png`,
    })),
  )
}

async function shoot(shots: readonly Shot[], options: CameraOptions): Promise<void> {
  // A copy, because the workers empty it while the caller still counts its own list at the end.
  const waiting = [...shots]
  const work = async () => {
    const camera = await Camera.open(options)
    // Taking a shot involves no `await`, so two workers can't get the same one.
    for (let shot = waiting.shift(); shot; shot = waiting.shift()) {
      // The set prints a message once per shot, however often the page repeated it.
      for (const problem of new Set(await camera.take(shot))) {
        console.error(`${basename(shot.file)}: ${problem}`)
        process.exitCode = 1
      }
    }
  }
  await Promise.all(Array.from({ length: CAMERAS }, work))
}
