/*
 * Holds, as plain data, the steps that prepare each platform's editor and the waits allowed on the
 * way. publishing-workflow.ts builds the frozen built-in plans from these entries and checks a
 * pack's plan against the same ones, so an edit here changes both what runs by default and what a
 * pack may ask for. Step and wait names stay literal types, from which the handlers that a run
 * needs are typed.
 */
import type { PlatformKey } from '#bridge/platforms.ts'

export type WorkflowStep =
  | 'write-draft'
  | 'upload-images'
  | 'save-draft'
  | 'set-cover'
  | 'platform-fields'
  | 'declare-ai'
  | 'prepare-form'

/** The longest that a plan may let each wait last. */
export const WAIT_LIMITS_MS = {
  editorReady: 300_000,
  finalForm: 300_000,
  imageUpload: 120_000,
  imageInsert: 120_000,
  coverUpload: 120_000,
  draftSave: 120_000,
  layout: 120_000,
  fill: 60_000,
  draftClear: 60_000,
  imagePosition: 60_000,
  contentMatch: 60_000,
  coverReady: 60_000,
  coverApply: 60_000,
  declaration: 60_000,
} as const
/**
 * Derived from the limits, so a new kind of wait needs a ceiling before a plan can name it.
 */
export type WorkflowWait = keyof typeof WAIT_LIMITS_MS

export interface PlatformPlan {
  steps: readonly WorkflowStep[]
  /**
   * The names bind a pack as much as the values do: its plan must have exactly these waits, no
   * more and no fewer.
   */
  waits: Partial<Record<WorkflowWait, number>>
  /** Pairs of an earlier and a later step. Without them, the order above is the only one. */
  dependencies?: readonly (readonly [WorkflowStep, WorkflowStep])[]
  /**
   * Replaces entries of WAIT_LIMITS_MS for this platform alone. Xiaohongshu's imageUpload of
   * 180_000 exceeds the general 120_000, so without its own limit even the built-in plan would be
   * refused while the modules load.
   */
  waitLimits?: Partial<Record<WorkflowWait, number>>
}

/**
 * Spread first in each plan, so that a later key wins: netease ends up with an imageUpload of
 * 90_000, not 60_000.
 */
const COMMON_WAITS = { editorReady: 300_000, imageUpload: 60_000, contentMatch: 20_000 }

/** Each platform's steps and waits. A pack may reorder and retime them, never add or drop one. */
export const PLATFORM_PLANS = {
  zhihu: {
    steps: ['write-draft', 'upload-images', 'save-draft', 'declare-ai'],
    waits: { ...COMMON_WAITS, fill: 15_000, draftSave: 60_000 },
  },
  sohu: {
    steps: ['write-draft', 'upload-images', 'platform-fields', 'set-cover', 'declare-ai'],
    waits: {
      ...COMMON_WAITS,
      fill: 15_000,
      imageInsert: 30_000,
      coverUpload: 60_000,
      coverApply: 30_000,
    },
  },
  netease: {
    steps: ['write-draft', 'upload-images', 'set-cover', 'declare-ai'],
    waits: {
      ...COMMON_WAITS,
      fill: 15_000,
      imagePosition: 10_000,
      imageUpload: 90_000,
      imageInsert: 30_000,
      declaration: 15_000,
    },
  },
  xiaohongshu: {
    steps: ['write-draft', 'upload-images', 'prepare-form'],
    waits: {
      ...COMMON_WAITS,
      fill: 15_000,
      imageUpload: 180_000,
      finalForm: 240_000,
      layout: 120_000,
    },
    waitLimits: { imageUpload: 180_000 },
  },
  ctrip: {
    steps: ['upload-images', 'write-draft', 'declare-ai'],
    waits: { ...COMMON_WAITS, declaration: 15_000 },
  },
  toutiao: {
    steps: ['write-draft', 'upload-images', 'set-cover', 'declare-ai'],
    waits: { ...COMMON_WAITS, coverUpload: 60_000 },
    dependencies: [
      ['write-draft', 'upload-images'],
      ['upload-images', 'set-cover'],
      ['write-draft', 'declare-ai'],
    ],
  },
  baijiahao: {
    steps: ['write-draft', 'upload-images', 'set-cover'],
    waits: { ...COMMON_WAITS, draftClear: 5_000, coverUpload: 60_000 },
  },
  dayu: {
    steps: ['write-draft', 'upload-images', 'set-cover', 'declare-ai'],
    waits: {
      ...COMMON_WAITS,
      draftClear: 5_000,
      coverReady: 5_000,
      coverUpload: 60_000,
      declaration: 20_000,
    },
  },
  wechat_mp: {
    steps: ['write-draft', 'upload-images', 'set-cover', 'declare-ai'],
    waits: {
      ...COMMON_WAITS,
      draftClear: 5_000,
      fill: 10_000,
      coverUpload: 60_000,
      declaration: 20_000,
    },
  },
  bilibili: {
    steps: ['write-draft', 'upload-images', 'set-cover', 'declare-ai'],
    waits: {
      ...COMMON_WAITS,
      draftClear: 5_000,
      coverReady: 5_000,
      coverUpload: 60_000,
      declaration: 20_000,
    },
  },
  csdn: {
    steps: ['write-draft', 'upload-images', 'save-draft', 'declare-ai'],
    waits: { ...COMMON_WAITS, fill: 15_000, draftSave: 60_000, declaration: 20_000 },
  },
  douyin: {
    steps: ['upload-images', 'write-draft', 'declare-ai'],
    waits: { ...COMMON_WAITS, fill: 15_000, imageUpload: 90_000, declaration: 20_000 },
  },
} as const satisfies Record<PlatformKey, PlatformPlan>
