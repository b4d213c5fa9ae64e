import { answerQuestions } from '../../utils/SideWorker.ts';
import * as operations from './documentOperations.ts';

answerQuestions(operations);
