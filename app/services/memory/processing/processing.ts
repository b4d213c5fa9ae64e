export { embedNewMemories } from './embedTexts.ts';
export { collectGraphs, queueGraphs } from './graphs.ts';
export { newPass } from './Pass.ts';
export { runMemoryProcess } from './runMemoryProcess.ts';
export { collectSummaries, queueSummaryTask } from './summaries.ts';
