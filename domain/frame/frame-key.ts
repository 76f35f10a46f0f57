import type { FramePart } from '@/domain/frame/frame-records'

/** A wall, beam or post on its storey, in every table of loads. */
export const frameKey = (level: number, id: string): string => `${level}/${id}`

/** How a post is named where loads come down on walls. */
export const postAsWall = (id: string): string => `post:${id}`

/** Along its run: studs stand, all else lies. */
export const partLength = (part: Pick<FramePart, 'role' | 'w' | 'h'>): number =>
  part.role === 'stud' ? part.h : part.w
