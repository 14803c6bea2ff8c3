/** A form field for an account without its dial code: a mobile number or an e-mail address. */
import { Field, type FieldProps } from '../../widgets/entry/Field';

interface AccountFieldProps extends FieldProps {
  isPhoneNumber: boolean;
}

export const AccountField = ({ isPhoneNumber, ...rest }: AccountFieldProps) => (
  <Field
    inCard
    icon={isPhoneNumber ? 'phone' : 'email'}
    keyboardType={isPhoneNumber ? 'phone-pad' : 'email-address'}
    // "tel-national" makes autofill leave out the dial code.
    autoComplete={isPhoneNumber ? 'tel-national' : 'email'}
    {...rest}
  />
);
