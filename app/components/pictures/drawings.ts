/** By name: body, width and height. The build gives each file the drawings that it names, and they gather here. */
export const drawings: Record<string, [body: string, width: number, height: number]> = {};
