import { setPriority } from 'node:os';

const LOW_PRIORITY = 10;

/** Leaves the processor to other programs when they need it. */
export const giveWay = () => setPriority(LOW_PRIORITY);

/** An option of ONNX sessions. Threads that spin while they wait would slow down the language model. */
export const WITHOUT_SPINNING = { session: { intra_op: { allow_spinning: '0' } } };
