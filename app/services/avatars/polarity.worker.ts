import { answerQuestions } from '../utils/SideWorker.ts';
import * as operations from './comparePolarity.ts';

answerQuestions(operations);
