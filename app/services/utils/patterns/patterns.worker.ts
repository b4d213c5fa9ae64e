import { answerQuestions } from '../SideWorker.ts';
import * as operations from './operations.ts';

answerQuestions(operations);
