import { isUuid } from '#bridge/identifiers.ts'
import { isRecord } from '#bridge/shapes.ts'
import { within } from '../../core/time-limit.ts'
import { after } from '../../core/timers.ts'
import type { SceneJob } from '../../diagnostics/remote-work.ts'

/** Whose work a window does. */
export interface SceneOwner {
  ownerId: string
  scopeId: string
  parentScopeId?: string
  /** Throws once the login has ended. */
  assertCurrent: () => void
  /** The task, and how far it has come. */
  describe: () => Record<string, unknown>
}

/** Answers the window's diagnostic with its `pageBundle`, and leaves the page as it is. */
export type CaptureScene = (signal: AbortSignal) => Promise<unknown>

interface Scene extends SceneOwner {
  capture: CaptureScene
}

interface Collection {
  job: SceneJob
  signal: AbortSignal
  waiting: Scene[]
  selected: number
  skipped: number
  captured: number
}

const MAX_SCENES = 64
const SCENES_PER_COLLECTION = 10
const CAPTURE_LIMIT_MS = 130_000
const COLLECTION_LIMIT_MS = 660_000

/** Knows the windows that work on tasks, and collects what they show when the service asks. */
export class PublishingScenes {
  /** Oldest first. */
  private readonly scenes = new Set<Scene>()
  /** By owner. */
  private readonly jobs = new Map<string, AbortController>()
  private closed = false

  /** Answers the function that takes the window out again. */
  register(owner: SceneOwner, capture: CaptureScene): () => void {
    if (this.closed || !isUuid(owner.ownerId)) return () => {}
    const scene = { ...owner, capture }
    this.scenes.add(scene)
    for (const oldest of [...this.scenes].slice(0, -MAX_SCENES)) this.scenes.delete(oldest)
    return () => void this.scenes.delete(scene)
  }

  detach(scopeId: string): void {
    for (const scene of this.scenes) {
      if (scene.scopeId === scopeId || scene.parentScopeId === scopeId) this.scenes.delete(scene)
    }
  }

  /** True once the collection is admitted; it goes on in the background until `finished`. */
  async start(job: SceneJob): Promise<boolean> {
    const { ownerId, commandId } = job
    job.assertCurrent()
    if (this.closed || !isUuid(commandId) || this.jobs.has(ownerId)) return false
    const eligible = [...this.scenes].filter((scene) => isEligible(scene, ownerId)).toReversed()
    const waiting = eligible.slice(0, SCENES_PER_COLLECTION)
    const controller = new AbortController()
    const collection: Collection = {
      job,
      signal: controller.signal,
      waiting,
      selected: waiting.length,
      skipped: eligible.length - waiting.length,
      captured: 0,
    }
    this.jobs.set(ownerId, controller)
    try {
      await job.record(summary('PUBLISH_SCENES_REQUESTED', collection, collection.selected))
      this.assertWanted(job)
    } catch {
      this.jobs.delete(ownerId)
      return false
    }
    const stopTimer = after(COLLECTION_LIMIT_MS, () => controller.abort())
    void this.collect(collection)
      .catch(() => {})
      .finally(() => {
        stopTimer()
        this.jobs.delete(ownerId)
        job.finished()
      })
    return true
  }

  stopForUpdate(): void {
    for (const controller of this.jobs.values()) controller.abort()
  }

  dispose(): void {
    this.closed = true
    this.stopForUpdate()
    this.scenes.clear()
  }

  private async collect(collection: Collection): Promise<void> {
    const { job, signal } = collection
    await Promise.all([this.captureWaiting(collection), this.captureWaiting(collection)])
    try {
      this.assertWanted(job)
      signal.throwIfAborted()
      await job.record(summary('PUBLISH_SCENES_COLLECTED', collection, collection.captured))
    } catch {
      this.assertWanted(job)
      await job.record(summary('PUBLISH_SCENES_INTERRUPTED', collection, collection.captured))
    }
  }

  private async captureWaiting(collection: Collection): Promise<void> {
    const { waiting, signal } = collection
    for (let scene = waiting.shift(); scene && !signal.aborted; scene = waiting.shift()) {
      try {
        await this.capture(scene, collection)
        collection.captured += 1
      } catch {
        // The summary counts it as failed.
      }
    }
  }

  private async capture(scene: Scene, { job, signal }: Collection): Promise<void> {
    this.assertWanted(job)
    scene.assertCurrent()
    if (!this.scenes.has(scene)) throw new Error('the window has gone')
    const ended = new AbortController()
    const capturing = scene.capture(AbortSignal.any([signal, ended.signal]))
    const seen = await within(CAPTURE_LIMIT_MS, signal, capturing).finally(() => ended.abort())
    this.assertWanted(job)
    scene.assertCurrent()
    signal.throwIfAborted()
    if (!isRecord(seen) || !seen.pageBundle) throw new Error('the page was not captured')
    await job.record({
      kind: 'publishing',
      ...scene.describe(),
      code: 'PUBLISH_SCENE_SNAPSHOT',
      stage: 'execution',
      details: { ...seen, observation: true, commandId: job.commandId },
    })
  }

  private assertWanted(job: SceneJob): void {
    if (this.closed) throw new Error('the host is quitting')
    job.assertCurrent()
  }
}

function isEligible(scene: Scene, ownerId: string): boolean {
  try {
    scene.assertCurrent()
    return scene.ownerId === ownerId
  } catch {
    return false
  }
}

function summary(code: string, { job, selected, skipped }: Collection, sceneCount: number) {
  return {
    kind: 'operation',
    channel: 'publishing',
    action: 'collectScenes',
    code,
    details: {
      observation: true,
      commandId: job.commandId,
      sceneCount,
      failedSceneCount: selected - sceneCount,
      skippedSceneCount: skipped,
    },
  }
}
