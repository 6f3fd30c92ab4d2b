/** Image markers in a text. They end in a number, and marker 1 must not be found inside marker 10. */

/** Where the marker stands, each time. */
export function markerPositions(text: string, marker: string): number[] {
  const positions: number[] = []
  if (!marker) return positions
  for (let at = text.indexOf(marker); at >= 0; at = text.indexOf(marker, at + marker.length)) {
    if (!/\d/u.test(text.charAt(at + marker.length))) positions.push(at)
  }
  return positions
}

/** Where the marker stands in these text nodes, each time. */
export function markerPlaces<Node extends { data: string }>(
  nodes: readonly Node[],
  marker: string,
): { node: Node; offset: number }[] {
  return nodes.flatMap((node) =>
    markerPositions(node.data, marker).map((offset) => ({ node, offset })),
  )
}

/** The images' markers in their order, each as often as the text holds it. */
export function markersIn(text: string, images: readonly { marker: string }[]): string[] {
  return images.flatMap(({ marker }) => markerPositions(text, marker).map(() => marker))
}

export function isMarker(value: unknown): value is string {
  return typeof value === 'string' && /^VYR配图[0-9a-f]{32}_\d+$/u.test(value)
}

export function withoutMarkers(text: string, images: readonly { marker: string }[]): string {
  let rest = text
  for (const { marker } of images) {
    for (const at of markerPositions(rest, marker).toReversed()) {
      rest = rest.slice(0, at) + rest.slice(at + marker.length)
    }
  }
  return rest
}
