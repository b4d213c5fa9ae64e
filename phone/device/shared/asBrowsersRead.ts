/** For `sharp`. Cameras write small faults into photos, and some arrive cut off: what browsers show, the phone reads. */
export const AS_BROWSERS_READ = { failOn: 'none' } as const;
