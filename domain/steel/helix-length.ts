/**
 * The developed length of a bar rolled to a helix (mm): each turn climbs the pitch, all of them together the rise.
 * Without a diameter, a pitch and a rise above 0 there is no helix, and the length is 0.
 */
export function helixLengthMm(diameter: number, pitch: number, rise: number): number {
  if (!(diameter > 0 && pitch > 0 && rise > 0)) return 0
  return (Math.sqrt((Math.PI * diameter) ** 2 + pitch ** 2) * rise) / pitch
}
