{ Writes a settings file of the receipt export as text, as its format's own library reads it. }
uses
  Classes;

var
  Source, Text: TFileStream;

begin
  Source := TFileStream.Create(ParamStr(1), fmOpenRead);
  Text := TFileStream.Create(ParamStr(2), fmCreate);
  ObjectResourceToText(Source, Text);
  Text.Free;
  Source.Free;
end.
