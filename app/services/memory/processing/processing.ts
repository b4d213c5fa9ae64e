export { embedNewMemories } from './embedTexts.ts';
export { collectGraphs, queueGraphs } from './graphs.ts';
export { newPass } from './Pass.ts';
export { exchangeTasks, runMemoryProcess } from './runMemoryProcess.ts';
export { collectSummaries, queueSummaryTask } from './summaries.ts';
