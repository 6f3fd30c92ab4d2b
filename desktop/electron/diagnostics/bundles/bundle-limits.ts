/** How large a page bundle may be: in bytes of JSON, and in characters once packed. */

/** Of schema 1, which travels in one request */
export const BUNDLE_RAW_LIMIT = 12 * 1024 * 1024
export const BUNDLE_ENCODED_LIMIT = 6 * 1024 * 1024

/** Of schema 2, which travels in parts */
export const LARGE_BUNDLE_RAW_LIMIT = 128 * 1024 * 1024
export const LARGE_BUNDLE_ENCODED_LIMIT = 176 * 1024 * 1024

/** Every part but the last is this long. A multiple of four, so that each is whole base64. */
export const BUNDLE_PART_CHARS = 512 * 1024
