import { answerQuestions } from '../../../utils/SideWorker.ts';
import * as operations from './operations.ts';

answerQuestions(operations);
