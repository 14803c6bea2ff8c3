/** The row of a card that holds an account without its dial code: a mobile number or an e-mail address. */
import { Field, type FieldProps } from '../../widgets/entry/Field';

interface AccountFieldProps extends FieldProps {
  isNumber: boolean;
}

export const AccountField = ({ isNumber, ...rest }: AccountFieldProps) => (
  <Field
    inCard
    icon={isNumber ? 'phone' : 'email'}
    keyboardType={isNumber ? 'phone-pad' : 'email-address'}
    // The phone must not fill in a dial code.
    autoComplete={isNumber ? 'tel-national' : 'email'}
    {...rest}
  />
);
