/** The drawing of each icon: SVG body, width and height. The build adds the drawings to the files that use them. */
export const drawings: Record<string, [body: string, width: number, height: number]> = {};
