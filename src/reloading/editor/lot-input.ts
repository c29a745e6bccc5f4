import { takenLotDoubt } from '../book/namesakes';
import { type BatchInput, textInput } from './inputs';

/** What a batch's box is called. */
export const LOT: BatchInput = {
  ...textInput('lot', 'Lot / batch name'),
  besideRecord: takenLotDoubt,
};
